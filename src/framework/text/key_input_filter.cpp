/*
 * Sorts a typed character into delete, accept or refuse, with backspace tested first so that it
 * gets through every filter here.
 */
#include "framework/text/key_input_filter.h"

#include "platform/gui/message.h"

bool ZT_KeyInputFilter::IsADeleteKey(uint16_t key) { return key == gui::kKeyBackspace; }
bool ZT_KeyInputFilter::IsACursorKey(uint16_t key) { return key >= gui::kKeyLeft && key <= gui::kKeyDown; }

ZT_CharStatus ZT_KeyInputFilter_AlphaNumeric::FilterKey(uint16_t key) {
  constexpr uint16_t kRubOut = 127;
  if (IsADeleteKey(key)) return kCharStatus_Delete;
  if (key == gui::kKeySpace) return allowSpace_ ? kCharStatus_Accept : kCharStatus_Refuse;
  // Return needs its own test because it lies below the space; 127 is the control character above
  // it.
  return key == gui::kKeyReturn || (key > gui::kKeySpace && key != kRubOut) ? kCharStatus_Accept : kCharStatus_Refuse;
}

ZT_CharStatus ZT_KeyInputFilter_Numeric::FilterKey(uint16_t key) {
  if (IsADeleteKey(key)) return kCharStatus_Delete;
  return key >= '0' && key <= '9' ? kCharStatus_Accept : kCharStatus_Refuse;
}

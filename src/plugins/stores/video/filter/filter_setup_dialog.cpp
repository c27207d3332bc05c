/*
 * Moves the thumbnail options into the dialog and, on OK, back again. The field for seconds can be
 * edited only while the radio button for a time is set.
 */
#include "plugins/stores/video/filter/filter_setup_dialog.h"

#include <algorithm>

bool CMPEGFilterSetupDlg::InitDialog() {
  SetRadioValue(options_.thumbnailAtStart ? kAtStart : kAtTime, 1);
  SetItemText(kSeconds, CXString::fromNumber(options_.thumbnailSeconds));
  offerSeconds();
  return true;
}

void CMPEGFilterSetupDlg::ListenForMessage(ZT_Message& message) {
  const int32_t item = message.GetMessage();
  if (item != kAtStart && item != kAtTime) return CUI_Dialog::ListenForMessage(message);
  offerSeconds();
}

void CMPEGFilterSetupDlg::ExitDialog(bool ok) {
  // On cancel the options keep their old values.
  if (!ok) return;
  options_.thumbnailAtStart = GetRadioValue(kAtStart) != 0;
  double seconds = options_.thumbnailSeconds;
  GetItemText(kSeconds).stringToFloat(&seconds);
  // Clamped before the cast, as a double beyond int32_t has no defined result. 12.9 becomes 12 and
  // -3 becomes 0.
  options_.thumbnailSeconds = static_cast<int32_t>(std::clamp<double>(seconds, 0, INT32_MAX));
}

void CMPEGFilterSetupDlg::offerSeconds() {
  const bool isUsed = GetRadioValue(kAtTime) != 0;
  EnableItem(kSeconds, isUsed);
  if (isUsed) selectAndFocus(kSeconds);
}

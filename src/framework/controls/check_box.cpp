/*
 * Toggles the value on a click, takes the target on a mouse press and measures itself from its
 * title.
 */
#include "framework/controls/check_box.h"

#include "framework/controls/control_support.h"

void ZT_CheckBox::OnControlClicked(int16_t) {
  // Mixed counts as not on, so a click turns 2 into 1.
  SetControlVal(value_ == kCheckState_On ? kCheckState_Off : kCheckState_On, true);
}

int16_t ZT_CheckBox::OnMouseDown(ZT_Point&) {
  SwitchTarget(this);
  return kControlPart_None;
}

ZT_Size ZT_CheckBox::GetBestSize() {
  constexpr int32_t kBoxWidth = 23;
  constexpr int32_t kMinHeight = 18;
  const gui::Size text = controls::labelSize(*this, GetTitle());
  return {text.width + kBoxWidth, std::max(text.height, kMinHeight)};
}

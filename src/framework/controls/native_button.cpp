#include "framework/controls/native_button.h"

#include "framework/controls/check_box.h"
#include "framework/controls/control_support.h"

ZT_NativeButton::ZT_NativeButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                                 gui::ButtonKind kind)
    : ZT_PlatformControl(superview, info, title, kCheckState_Off, kCheckState_Off,
                         kind == gui::ButtonKind::kPush ? kCheckState_On : kCheckState_Mixed) {
  AdoptWindow(std::make_unique<gui::ButtonWidget>(nullptr, kind, title));
}

void ZT_NativeButton::SetTitle(const CXString& title) {
  ZT_Control::SetTitle(title);
  Button().setTitle(title);
}

void ZT_NativeButton::SetControlVal(int16_t value, bool broadcast) {
  ZT_NativeButton::SetLongControlValue(value, broadcast);
}

void ZT_NativeButton::SetLongControlValue(int32_t value, bool broadcast) {
  Button().setState(std::max(std::min(value, maximum_), minimum_));
  ZT_Control::SetLongControlValue(value, broadcast);
}

gui::Result ZT_NativeButton::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kChar && message.isCharacter && IsClickKey(message.key)) {
    OnControlClicked(kControlPart_None);
    return 0;
  }
  const std::optional<bool> forwards = controls::arrowPointsForwards(message);
  if (forwards && OnArrowKey(*forwards)) return 0;
  return ZT_PlatformControl::HandleWinProcMessage(message);
}

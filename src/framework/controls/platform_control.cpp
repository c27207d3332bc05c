#include "framework/controls/platform_control.h"

#include "framework/events/event.h"
#include "framework/windows/window.h"

using gui::MessageCode;

namespace {

/// The keys that move the focus and press buttons are the framework's alone.
bool isKeptFromControl(const gui::Message& message) {
  if (!message.isCharacter) return message.key >= gui::kKeyLeft && message.key <= gui::kKeyDown;
  return message.key == gui::kKeyTab || message.key == gui::kKeyReturn || message.key == gui::kKeyEscape ||
         message.key == gui::kKeySpace;
}

}  // namespace

ZT_PlatformControl::ZT_PlatformControl(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title, int16_t value,
                                       int16_t minimum, int16_t maximum)
    : ZT_Control(superview, info, std::move(title), value, minimum, maximum),
      ZT_M_Commander(superview ? superview->GetContainingWindow() : nullptr) {}

bool ZT_PlatformControl::CanBecomeTarget() { return IsVisible() && GetPlatformWindow()->isEnabled(); }

void ZT_PlatformControl::SetTargetSelf() {
  SetFocus(true);
  if (GetPlatformWindow()) GetPlatformWindow()->setFocus();
}

gui::Result ZT_PlatformControl::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kKeyDown:
    case MessageCode::kChar: {
      // The target is offered each key once; these only lose their way to the Qt control.
      gui::Message key = message;
      if (!keysGoToControl_ && isKeptFromControl(message)) key.nativeEvent = nullptr;
      return ZT_Control::HandleWinProcMessage(key);
    }
    case MessageCode::kMouseMove:
    case MessageCode::kLeftButtonDown:
    case MessageCode::kLeftDoubleClick:
    case MessageCode::kLeftButtonUp:
      return OnNativeMouseMessage(message);
    default:
      return ZT_Control::HandleWinProcMessage(message);
  }
}

/// The Qt control sees the mouse first. The second click of a double click is a press like the first.
gui::Result ZT_PlatformControl::OnNativeMouseMessage(const gui::Message& message) {
  const auto window = GetPlatformWindow()->weak();
  gui::Widget::passOn(message);
  if (window.expired()) return 0;

  ZT_Point point(message.position);
  if (message.code == MessageCode::kMouseMove) {
    OnSetCursor(point - origin_);
    ZT_Event::sLastEventLocation = message.position;
    HandleMouseMove(ZT_Event(message), point);
  } else if (message.code == MessageCode::kLeftButtonUp) {
    ReleaseMouse(message);
  } else {
    if (activeState_ == kTriState_Latent && GetSuperview() && GetSuperview()->IsActive()) activeState_ = kTriState_On;
    if (!TakesClicks()) return 0;
    OnMouseDown(point);
    if (!window.expired()) pressed_ = true;
  }
  return 0;
}

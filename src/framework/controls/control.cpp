/*
 * Keeps a control's value within its range, converts it to and from 16 bits, and turns mouse
 * presses into clicks. A press sets pressed_ and calls OnMouseDown; the release goes through
 * ReleaseMouse to OnMouseUp, which calls OnControlClicked if the pointer is still inside.
 * Listeners and click handlers may delete the control, so code that runs after them has to check
 * first.
 */
#include "framework/controls/control.h"

#include "framework/controls/default_button.h"
#include "framework/controls/radio_button_group.h"
#include "framework/graphics/canvas_scope.h"

ZT_Control::ZT_Control(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title, int16_t value, int16_t minimum,
                       int16_t maximum)
    : ZT_Pane(superview, info), value_(value), minimum_(minimum), maximum_(maximum), title_(std::move(title)) {}

void ZT_Control::Broadcast(ZT_MESSAGE_TYPE type, int32_t number) {
  ZT_Message message(this, type, number);
  BroadcastMessage(message);
}

void ZT_Control::SetLongControlValue(int32_t value, bool broadcast) {
  // The minimum is applied last and wins if the range is reversed: with minimum 10 and maximum 5,
  // every value becomes 10.
  value = std::max(std::min(value, maximum_), minimum_);
  if (std::exchange(value_, value) != value && broadcast) Broadcast(kMessageType_Control, GetMessage());
}

// A range up to 32767 gives the plain offset: 15 in 10 to 20 becomes 5. A wider one is scaled:
// 32767 in 0 to 65534 becomes 16383, and CalcShortToLongValue turns that into 32766, so a round
// trip can lose precision. The 64-bit arithmetic keeps the product from overflowing.
int16_t ZT_Control::CalcLongToShortValue(int32_t value) const {
  const int64_t range = int64_t{maximum_} - minimum_;
  const int64_t offset = int64_t{value} - minimum_;
  return static_cast<int16_t>(range <= INT16_MAX ? offset : offset * INT16_MAX / range);
}

int32_t ZT_Control::CalcShortToLongValue(int16_t value) const {
  const int64_t range = int64_t{maximum_} - minimum_;
  return static_cast<int32_t>(minimum_ + (range <= INT16_MAX ? value : value * range / INT16_MAX));
}

int16_t ZT_Control::HitTestControl(ZT_Point& point) {
  return GetLocalBounds().Contains(point) ? kControlPart_Inside : kControlPart_None;
}

void ZT_Control::OnMouseUp(ZT_Point& point) {
  // Letting go outside the control cancels the click.
  if (pressed_ && GetLocalBounds().Contains(point)) OnControlClicked(kControlPart_None);
}

void ZT_Control::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) {
  if (!TakesClicks()) return;
  PrepareDraw();
  const int16_t part = HitTestControl(point);
  pressed_ = false;
  if (part != kControlPart_None) TrackControlMouse(point);
}

gui::Result ZT_Control::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case gui::MessageCode::kMouseMove: {
      OnSetCursor(ZT_Point(message.position) - origin_);
      const ZT_CanvasPrep drawing(this);
      On_WM_MOUSEMOVE(message);
      return 0;
    }
    case gui::MessageCode::kLeftButtonDown:
    case gui::MessageCode::kLeftButtonUp: {
      const ZT_CanvasPrep drawing(this);
      return message.code == gui::MessageCode::kLeftButtonDown ? On_WM_LBUTTONDOWN(message) : On_WM_LBUTTONUP(message);
    }
    default:
      return ZT_Pane::HandleWinProcMessage(message);
  }
}

gui::Result ZT_Control::On_WM_LBUTTONDOWN(const gui::Message& message) {
  if (!TakesClicks()) return 0;
  pressed_ = true;
  ZT_Point point(message.position);
  OnMouseDown(point);
  return 0;
}

gui::Result ZT_Control::On_WM_LBUTTONUP(const gui::Message& message) {
  // RefreshIf must not run when the click has deleted the control.
  if (TakesClicks() && ReleaseMouse(message)) RefreshIf(true);
  return 0;
}

bool ZT_Control::ReleaseMouse(const gui::Message& message) {
  // Taken before OnMouseUp, since afterwards the control may no longer exist to be asked.
  const auto window = GetPlatformWindow()->weak();
  ZT_Point point(message.position);
  OnMouseUp(point);
  if (window.expired()) return false;
  pressed_ = false;
  return true;
}

ZT_Control::~ZT_Control() {
  ZT_DefaultButton::Forget(this);
  SetButtonGroup(nullptr);
}

void ZT_Control::SetButtonGroup(ZT_RadioButtonGroup* group) {
  ZT_RadioButtonGroup* previous = GetButtonGroup();
  // Setting the same group again must not remove the control from it.
  if (previous && previous != group) previous->RemoveButton(this);
  buttonGroup_ = group ? group->GetWeakPointer() : std::weak_ptr<ZT_RadioButtonGroup>();
}

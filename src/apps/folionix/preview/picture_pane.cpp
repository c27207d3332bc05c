/*
 * Draws a picture that can be pressed by mouse or keyboard and takes part in moving the focus. The
 * pixmap is turned into a picture at the first drawing, and gaining or losing the target sets the
 * focus and repaints, which shows or removes the focus frame.
 */
#include "apps/folionix/preview/picture_pane.h"

#include "framework/events/event.h"
#include "framework/graphics/canvas.h"
#include "framework/windows/tab_group.h"
#include "framework/windows/window.h"
#include "platform/gui/port.h"

namespace {
constexpr int32_t kFocusInset = 3;
}

CPicturePane::CPicturePane(ZT_View* superview, const ZT_S_PaneInfo& info, IPixmap* pixmap)
    : ZT_Control(superview, info, {}, 0, 0, 1),
      ZT_M_Commander(dynamic_cast<ZT_M_Commander*>(superview)),
      pixmap_(pixmap) {
  CreatePaneChildWindow();
}

void CPicturePane::MakePicture() {
  // Emptied before the attempt, so a pixmap that cannot be used is not tried again at each
  // drawing.
  const auto pixmap = std::exchange(pixmap_, nullptr);
  const ZT_Ref<CUI_Picture> picture = new CUI_Picture;
  if (picture->initialize(pixmap) && picture->setBackgroundColor(GetSuperview()->GetBackgroundColor())) {
    picture_ = picture;
  }
}

void CPicturePane::OnDrawSelf(ZT_Region&) {
  if (pixmap_) MakePicture();
  if (picture_) picture_->Draw(*GetCanvas(), GetVisibleBounds());
  if (!HasFocus()) return;
  GetCanvas()->GetPlatformPort()->drawFocusRect(
      {kFocusInset, kFocusInset, Width() - kFocusInset, Height() - kFocusInset});
}

int16_t CPicturePane::OnMouseDown(ZT_Point&) {
  // Only takes the focus; the press is broadcast when the button is let go.
  SwitchTarget(this);
  return kControlPart_Inside;
}

bool CPicturePane::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyReturn || key == gui::kKeySpace) {
    Broadcast(kMessageType_Control, kPressed);
    return true;
  }
  ZT_TabGroup* const group = GetContainingWindow()->GetTabGroup();
  // Relies on the codes of the arrow keys lying together from kKeyLeft to kKeyDown.
  const bool isArrow = !event.IsCharacter() && key >= gui::kKeyLeft && key <= gui::kKeyDown;
  if (!group || !isArrow) return ZT_M_Commander::OnKeyDown(key, event);
  key == gui::kKeyLeft || key == gui::kKeyUp ? group->SwitchToPreviousTarget() : group->SwitchToNextTarget();
  return true;
}

void CPicturePane::SetTargetSelf() {
  SetFocus(true);
  GetPlatformWindow()->setFocus();
  DoRefresh();
}

void CPicturePane::StopBeingTargetSelf() {
  SetFocus(false);
  DoRefresh();
}

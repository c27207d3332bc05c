// How a tool bar leaves its window and comes back.
#include "framework/mouse/mouse_tracker.h"
#include "platform/gui/drag_outline.h"
#include "platform/gui/event_loop.h"
#include "ui/application/main_window.h"
#include "ui/toolbar/toolbar.h"
#include "ui/toolbar/toolbar_window.h"

namespace {

constexpr int32_t kDragThreshold = 3;
constexpr int32_t kFloatingMargins = 6;

void moveSubPanes(ZT_View& from, ZT_View& to, const ZT_Point& offset) {
  for (ZT_Pane* pane : std::vector(from.GetSubPaneList())) {
    pane->SetSuperview(&to);
    pane->DoMove(offset, true);
  }
}

}  // namespace

void CUI_Toolbar::AdaptMDIClientWinToMainframe() {
  if (auto* frame = dynamic_cast<CUI_MDIMainWindow*>(ZT_MDIMainWindow::Instance())) {
    frame->AdaptMDIClientWinToMainframe();
  }
}

void CUI_Toolbar::Show() {
  if (floatingWindow_) return floatingWindow_->Show();
  ZT_View::Show();
  // Callers change the states of buttons directly, and then show the tool bar again.
  for (CUI_AbstractToolbarButton* item : items_) item->getPane().DoRefresh();
}

void CUI_Toolbar::Hide() {
  if (floatingWindow_) return floatingWindow_->Hide();
  ZT_View::Hide();
}

void CUI_Toolbar::ShowSelf() {
  if (IsDocked()) ZT_View::ShowSelf();
}

void CUI_Toolbar::CreateToolbarWindow(const ZT_Point& where, int32_t height) {
  if (floatingWindow_) return;
  const ZT_Size size(GetTotalButtonBounds().Width(),
                     (height > 0 ? height : CUI_ToolbarButton::kHeight) + kFloatingMargins);
  ZT_S_WindowProperty property({where, size}, kWindowLayer_Floating);
  property.zoomable = property.minimizable = property.resizable = false;
  property.SetType(kWindowKind_Palette);
  property.minSize = CUI_Toolbar::GetMinSize();
  property.positioning = kPositioning_Keep;

  previousSize_ = GetSize();
  floatingWindow_ = new CUI_ToolbarWindow(this, property, title_, this);
  if (GetSuperview()) floatingWindow_->SetOwnerToolbarParentWindow(GetSuperview()->GetPlatformWindow());
  moveSubPanes(*this, *floatingWindow_, kFloatingOffset);
  HideSelf();
  floatingWindow_->Show();
  BroadcastMessage(ZT_Message(this, kMessageType_Toolbar, kToolbarMessage_Undocked));
  AdaptMDIClientWinToMainframe();
}

CUI_ToolbarWindow* CUI_Toolbar::leaveFloatingWindow() {
  CUI_ToolbarWindow* window = std::exchange(floatingWindow_, nullptr);
  if (!window) return nullptr;
  window->toolbar_ = nullptr;
  moveSubPanes(*window, *this, -kFloatingOffset);
  return window;
}

void CUI_Toolbar::DestroyToolbarWindow() {
  CUI_ToolbarWindow* window = leaveFloatingWindow();
  if (!window) return;
  window->Hide();
  // This may be inside one of the window's own messages.
  gui::post([doomed = window->GetWeakPointer()] { delete doomed.lock().get(); });

  // The window around it may have been resized meanwhile, and a bound tool bar has followed that.
  SetSize({GetBindings().right ? Width() : previousSize_.Width(), previousSize_.Height()});
  visibleState_ = kTriState_Off;
  Show();
  BroadcastMessage(ZT_Message(this, kMessageType_Toolbar, kToolbarMessage_Docked));
  AdaptMDIClientWinToMainframe();
}

void CUI_Toolbar::TrackToolbarOutline(const ZT_Point& point) {
  const ZT_Point distance = point - pressPoint_;
  if (!outline_ && std::max(std::abs(distance.h()), std::abs(distance.v())) <= kDragThreshold) return;
  if (!outline_) outline_ = std::make_unique<gui::DragOutline>();
  outline_->showAt(GetTotalButtonBounds() + point);
}

void CUI_Toolbar::TrackDockingToolbar(const ZT_Point& press) {
  const auto alive = GetPlatformWindow()->weak();
  const auto onScreen = [this](const ZT_Point& point) { return ZT_Point(GetPlatformWindow()->toScreen(point)); };
  pressPoint_ = press;
  ZT_Point start = press;
  GlobalToPort(start);
  ZT_MouseTracker tracker(this, [&](ZT_Pane*, ZT_Point& where, void*) { TrackToolbarOutline(onScreen(where)); });
  tracker.TrackMouse(start);
  if (alive.expired() || !outline_) return;
  outline_.reset();
  CreateToolbarWindow(onScreen(tracker.GetLastMouseLocation()));
}

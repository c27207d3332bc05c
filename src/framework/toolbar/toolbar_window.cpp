// How a tool bar leaves its superview for a floating window, and returns.
#include "framework/toolbar/toolbar_window.h"

#include "framework/toolbar/toolbar.h"
#include "platform/gui/drag_outline.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/input.h"

using gui::MessageCode;

ZT_Toolbar::~ZT_Toolbar() {
  ZT_ToolbarWindow* window = GetToolbarWindow();
  if (!window) return;
  ReturnToSuperview();
  delete window;
}

ZT_ToolbarWindow* ZT_Toolbar::GetToolbarWindow() const {
  return static_cast<ZT_ToolbarWindow*>(floatingWindow_.lock().get());
}

void ZT_Toolbar::TrackDockingToolbar(const ZT_Point& start) {
  constexpr int32_t kSlop = 3;
  const auto window = GetPlatformWindow()->weak();
  const ZT_Rect bounds = GetTotalButtonBounds();
  gui::DragOutline outline;
  std::optional<ZT_Point> where;
  gui::trackInput(*GetPlatformWindow(), {}, [&](const gui::Message& message) {
    if (message.code != MessageCode::kMouseMove) return message.code != MessageCode::kLeftButtonUp;
    const ZT_Point moved = ZT_Point(message.position) - start;
    if (!where && std::abs(moved.h()) <= kSlop && std::abs(moved.v()) <= kSlop) return true;
    where = ZT_Point(message.screenPosition);
    outline.showAt(bounds + *where);
    return true;
  });
  if (where && !window.expired()) CreateToolbarWindow(*where);
}

void ZT_Toolbar::CreateToolbarWindow(const ZT_Point& where) {
  if (GetToolbarWindow()) return;
  ZT_S_WindowProperty property({where, GetTotalButtonBounds().GetSize()}, kWindowLayer_Floating);
  property.SetType(kWindowKind_Palette);
  property.minSize = property.size;
  auto* window = new ZT_ToolbarWindow(this, property, {}, this);
  floatingWindow_ = window->GetWeakPointer();
  previousFrame_ = GetPortBoundsRect();
  GetPlatformWindow()->setParent(window->GetPlatformWindow());
  SetPortBoundsRect({ZT_ZERO_POINT, property.size}, true);
  window->Show();
  BroadcastMessage({this, kMessageType_Toolbar, kToolbarMessage_Floating});
  AdaptMDIClientWinToMainframe();
}

void ZT_Toolbar::ReturnToSuperview() {
  GetToolbarWindow()->SetIsDocked(true);
  floatingWindow_.reset();
  GetPlatformWindow()->setParent(GetSuperview() ? GetSuperview()->GetPlatformWindow() : nullptr);
  SetPortBoundsRect(previousFrame_, true);
}

void ZT_Toolbar::DestroyToolbarWindow() {
  ZT_ToolbarWindow* window = GetToolbarWindow();
  if (!window) return;
  ReturnToSuperview();
  // The call may come from the window's own handler.
  window->Hide();
  gui::post([weak = window->GetWeakPointer()] { delete weak.lock().get(); });
  BroadcastMessage({this, kMessageType_Toolbar, kToolbarMessage_Docked});
  AdaptMDIClientWinToMainframe();
}

bool ZT_Toolbar::AllowSubcommanderRemoval(ZT_M_Commander* subcommander) {
  if (!subcommander || subcommander != GetToolbarWindow()) return true;
  ReturnToSuperview();
  BroadcastMessage({this, kMessageType_Toolbar, kToolbarMessage_Docked});
  return true;
}

// ---- The window

ZT_ToolbarWindow::~ZT_ToolbarWindow() {
  if (!isDocked_ && owner_) owner_->AllowSubcommanderRemoval(this);
}

bool ZT_ToolbarWindow::CanDock() const {
  if (isDocked_ || !owner_ || !owner_->GetSuperview()) return false;
  ZT_Point corner;
  owner_->PortToGlobal(corner);
  owner_->GetSuperview()->GlobalToPort(corner);
  return ZT_Rect(-owner_->Width(), 0, owner_->GetSuperview()->Width(), owner_->Height()).Contains(corner);
}

void ZT_ToolbarWindow::ReDock() {
  if (!isDocked_ && owner_) owner_->DestroyToolbarWindow();
}

gui::Result ZT_ToolbarWindow::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == MessageCode::kClose) {
    Hide();
    return 0;
  }
  if (message.code == MessageCode::kMove) DockIfArrived();
  return ZT_Window::HandleWinProcMessage(message);
}

#include "framework/toolbar/docking_window.h"

#include "platform/gui/input.h"

void ZT_DockingWindow::Show() {
  ZT_Window::Show();
  hasLeftDock_ = !CanDock();
}

void ZT_DockingWindow::DockIfArrived() {
  if (IsDocked() || !IsVisible()) return;
  if (!CanDock()) {
    hasLeftDock_ = true;
  } else if (hasLeftDock_) {
    ReDock();
  }
}

void ZT_DockingWindow::DragFloatWindow(const ZT_Point& grab) {
  gui::trackInput(*GetPlatformWindow(), {}, [&](const gui::Message& message) {
    if (message.code == gui::MessageCode::kMouseMove) {
      DoMoveTo(ZT_Point(message.screenPosition) - grab);
      DockIfArrived();
    }
    return message.code != gui::MessageCode::kLeftButtonUp && !IsDocked();
  });
}

// The base of the windows in which tool bars float: following the mouse, and docking when moved onto the old place.
// Main thread only.
#pragma once

#include "framework/windows/window.h"

class ZT_DockingWindow : public ZT_Window {
 public:
  using ZT_Window::ZT_Window;

  /// A docked window has let go of its tool bar, and is about to be deleted.
  virtual bool IsDocked() const = 0;
  /// Whether it lies where its tool bar docks.
  virtual bool CanDock() const = 0;
  virtual void ReDock() = 0;
  /// Follows the mouse, which holds the window at `grab`, until it is let go or the tool bar docks.
  void DragFloatWindow(const ZT_Point& grab);

  void Show() override;

 protected:
  /// To be called when the window has moved.
  void DockIfArrived();

 private:
  /// A window that opens within reach of the dock must leave it before it can dock.
  bool hasLeftDock_ = false;
};

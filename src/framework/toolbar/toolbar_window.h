// The window in which a tool bar floats. Moved to the top of the tool bar's superview, it docks the tool bar again.
// Closing it only hides it. Main thread only.
#pragma once

#include "framework/toolbar/docking_window.h"

class ZT_Toolbar;

class ZT_ToolbarWindow : public ZT_DockingWindow {
 public:
  ZT_ToolbarWindow(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
                   ZT_Toolbar* owner)
      : ZT_DockingWindow(superCommander, property, title), owner_(owner) {}
  ~ZT_ToolbarWindow() override;

  bool IsDocked() const override { return isDocked_; }
  void SetIsDocked(bool docked) { isDocked_ = docked; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

  bool CanDock() const override;
  void ReDock() override;

 private:
  ZT_Toolbar* const owner_;
  bool isDocked_ = false;
};

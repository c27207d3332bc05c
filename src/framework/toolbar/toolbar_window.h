// The window in which a tool bar floats. Moved to the top of the tool bar's superview, it docks the tool bar again.
// Closing it only hides it. Main thread only.
#pragma once

#include "framework/windows/window.h"

class ZT_Toolbar;

class ZT_ToolbarWindow : public ZT_Window {
 public:
  ZT_ToolbarWindow(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
                   ZT_Toolbar* owner)
      : ZT_Window(superCommander, property, title), owner_(owner) {}
  ~ZT_ToolbarWindow() override;

  bool IsDocked() const { return isDocked_; }
  /// A docked window has let go of its tool bar.
  void SetIsDocked(bool docked) { isDocked_ = docked; }
  /// Follows the mouse until its button is let go.
  void DragFloatWindow();
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  bool CanDock() const;
  void ReDock();

 private:
  ZT_Toolbar* const owner_;
  bool isDocked_ = false;
  bool hasLeftDock_ = false;
};

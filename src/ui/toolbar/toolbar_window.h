// The floating window that holds the items of an undocked tool bar. Moving it onto the tool bar's old place docks it
// again. The tool bar owns it. Main thread only.
#pragma once

#include "framework/windows/window.h"

class CUI_Toolbar;
class CUI_ToolbarButtonPane;

/// What the close box sends.
inline constexpr int32_t kCmd_ToggleToolbar = 260;

class CUI_ToolbarWindow : public ZT_Window {
 public:
  CUI_ToolbarWindow(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
                    CUI_Toolbar* toolbar);
  ~CUI_ToolbarWindow() override;

  void SetOwnerToolbarParentWindow(gui::Widget* window);
  /// Once it is, the window is empty and about to be deleted.
  bool IsDocked() const { return toolbar_ == nullptr; }
  bool CanDock() const;
  void ReDock();
  /// Follows the mouse, which holds the window at `grab`, until it is let go or the tool bar docks.
  void DragFloatWindow(const ZT_Point& grab);
  void HandleButtonMouseUp(CUI_ToolbarButtonPane* pane);
  void ShowHideFloatingWindow(bool applicationActive);

  void Show() override;
  bool CanBecomeTarget() override { return false; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 private:
  friend class CUI_Toolbar;

  void DockIfArrived();

  CUI_Toolbar* toolbar_;
  std::weak_ptr<gui::Widget> dockWindow_;
  /// A window that opens on the docking band must leave it before it can dock.
  bool hasLeftDock_ = false;
  bool hiddenWithApplication_ = false;
};

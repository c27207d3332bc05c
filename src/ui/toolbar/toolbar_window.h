// The floating window that holds the items of an undocked tool bar. Moving it onto the tool bar's old place docks it
// again. The tool bar owns it. Main thread only.
#pragma once

#include "framework/toolbar/docking_window.h"

class CUI_Toolbar;
class CUI_ToolbarButtonPane;

/// What the close box sends.
inline constexpr int32_t kCmd_ToggleToolbar = 260;

class CUI_ToolbarWindow : public ZT_DockingWindow {
 public:
  CUI_ToolbarWindow(ZT_M_Commander* superCommander, const ZT_S_WindowProperty& property, const CXString& title,
                    CUI_Toolbar* toolbar);
  ~CUI_ToolbarWindow() override;

  void SetOwnerToolbarParentWindow(gui::Widget* window);
  bool IsDocked() const override { return toolbar_ == nullptr; }
  bool CanDock() const override;
  void ReDock() override;
  void HandleButtonMouseUp(CUI_ToolbarButtonPane* pane);
  void ShowHideFloatingWindow(bool applicationActive);

  void Show() override;
  bool CanBecomeTarget() override { return false; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 private:
  friend class CUI_Toolbar;

  CUI_Toolbar* toolbar_;
  std::weak_ptr<gui::Widget> dockWindow_;
  bool hiddenWithApplication_ = false;
};

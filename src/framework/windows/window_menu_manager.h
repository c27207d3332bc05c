// The window menu: the commands that arrange the regular windows and, unless switched off, a numbered list of those
// windows at its end. There is at most one. Main thread only.
#pragma once

#include <vector>

#include "framework/commander/commander.h"
#include "framework/menus/menu.h"

class ZT_WindowMenuMgr : public ZT_M_Commander {
 public:
  explicit ZT_WindowMenuMgr(ZT_Menu* menu, bool noWindowList = false);
  /// Makes the menu "Window" from a menu resource and puts it before the bar's last menu.
  ZT_WindowMenuMgr(int16_t resourceNumber, int16_t, bool noWindowList);
  /// Appends the items of a menu resource to a menu that the bar has.
  ZT_WindowMenuMgr(int16_t resourceNumber, int16_t menuNumber, bool appendSeparator, bool noWindowList);
  ~ZT_WindowMenuMgr() override;

  static ZT_WindowMenuMgr* Instance() { return gInstance; }
  ZT_Menu* GetWindowsMenu() const { return windowsMenu_.get(); }

  /// Selecting a listed window answers kCommandNotHandled all the same.
  int16_t DoMenuCommand(int32_t command) override;
  /// Acts only while a menu is open.
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;

  void AddDocumentWindow(ZT_Window* window);
  void RemoveDocumentWindow(ZT_Window* window);
  ZT_Window* GetWindowFromCommand(int32_t command) const;

  static ZT_WindowMenuMgr* gInstance;

 private:
  bool KeepsList() const { return windowsMenu_ && !noWindowList_; }
  void ReplaceList(std::vector<ZT_Window*> windows);
  void HandleWindowSelectionFromMenu(int32_t command);
  void UpdateSelectedWindowMenuStatus();

  ZT_Ref<ZT_Menu> windowsMenu_;
  std::vector<ZT_Window*> windowList_;
  bool noWindowList_;
};

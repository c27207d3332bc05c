// The one menu bar of the process. Its list holds a reference of every menu whose commands are kept up to date:
// those shown in the bar, their submenus, and context menus. Places in the list count from 1. Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "framework/menus/menu.h"
#include "platform/gui/accelerators.h"

class ZT_Event;
class ZT_MenuBarWindow_Win;
struct ZT_S_MenuBarResource;

/// A menu bar described in code. Of `key`, `shortcut` and `accessKey` the first character counts; "-" means none.
struct ZT_ProcMenuItem {
  const char16_t* text;  ///< Starts with "-" for a separator.
  int16_t command;
  const char16_t* key;       ///< The access key, and with Ctrl the accelerator.
  const char16_t* shortcut;  ///< What is shown after "Ctrl-".
};

struct ZT_ProcMenu {
  int16_t menuNumber;
  const char16_t* title;
  const ZT_ProcMenuItem* items;
  int16_t itemCount;
  const char16_t* accessKey;
};

class ZT_MenuBar : public ZT_M_MenuEnabler {
 public:
  using SelectionCallback = void (*)(int32_t command);

  ZT_MenuBar();
  ZT_MenuBar(const ZT_MenuBar&) = delete;
  ZT_MenuBar& operator=(const ZT_MenuBar&) = delete;
  virtual ~ZT_MenuBar();

  /// Makes the bar when there is none.
  static ZT_MenuBar* Instance();
  static void Init();

  // ---- Loading and showing
  void LoadMenuBar(int32_t resourceNumber);
  void AddMenuBar(const ZT_ProcMenu* menus, int16_t count);
  void SetLoaded() { loaded_ = true; }
  bool IsLoaded() const { return loaded_; }
  static gui::Menu* GetPlatformMenuBar() { return gMenuBarH.get(); }
  /// While a palette menu is set, InsertMenuAt inserts into it and not into the bar.
  static void SetPaletteMenu(gui::Menu* menu) { m_pPaletteMenu = menu; }
  static gui::Menu* GetPaletteMenu() { return m_pPaletteMenu; }

  /// The bar is shown on the framework window that is or holds `window`.
  void SetOwnerWindow(gui::Widget* window);
  gui::Widget* GetOwnerWindow() const { return ownerWindow_.lock().get(); }
  ZT_MenuBarWindow_Win* GetMBWindow() const { return menuBarWindow_.get(); }
  void DeleteMBWindow();
  /// Shows changes of the bar's own items.
  void Refresh();
  void HiliteMenu(int16_t) {}
  /// Of the menu-bar window; 0 in the styles that have none.
  int16_t Height() const;

  // ---- The list
  void AppendNewMenu(ZT_Menu* menu, bool addToBar);
  void AppendMenuReference(ZT_Menu* menu) { AddMenuToList(menu); }
  /// Takes a reference, unless the menu is listed already.
  void AddMenuToList(ZT_Menu* menu);
  /// Shows the menu before the one with that number, or last when there is none.
  void InsertMenuA(ZT_Menu* menu, int16_t beforeNumber);
  /// `position` counts from 0.
  void InsertMenuAt(ZT_Menu* menu, int16_t position);
  /// Takes the menu off the list only: its item in the platform bar is the caller's to remove.
  void RemoveMenu(ZT_Menu* menu, bool redraw);

  int16_t GetNumberMenus() const { return static_cast<int16_t>(menus_.size()); }
  int16_t GetMenuIndex(int16_t menuNumber) const;
  int16_t GetMenuIDAt(int16_t index) const;
  ZT_Menu* GetZTMenuAt(int16_t index) const;
  ZT_Menu* GetZTMenu(int16_t menuNumber) const;
  ZT_Menu* GetZTMenu(int32_t command) const;
  ZT_Menu* GetMenuFromPlatformHandle(const gui::Menu* handle) const;
  void EnableMenu(int16_t menuNumber) { SetMenuEnabled(menuNumber, true); }
  void DisableMenu(int16_t menuNumber) { SetMenuEnabled(menuNumber, false); }

  // ---- Commands
  void EnableMenuCommand(int32_t command) override;
  void DisableMenuCommand(int32_t command) override;
  void SetEnableOnlyFirstFoundMenuCommand(bool onlyFirst) { enableOnlyFirstFound_ = onlyFirst; }
  void DisableAllCommands();
  /// True when menus have the command and none has it enabled.
  bool IsCommandDisabled(int32_t command) const;
  int32_t FindMenuCommand(int16_t menuNumber, int16_t item) const;
  void SetItemMark(int32_t command, int16_t mark, bool on) override;
  void GetItemText(int32_t command, std::string& text) override;
  virtual void GetItemText_Unicode(int32_t command, CXString& text);
  void SetItemText(int32_t command, const std::string& text) override;
  void SetItemText_Unicode(int32_t command, const CXString& text) override;

  // ---- Keys: they work only through the accelerator table
  const gui::AcceleratorTable& GetAcceleratorTable() const { return accelerators_; }
  void SetAcceleratorTable(gui::AcceleratorTable table) { accelerators_ = std::move(table); }
  bool IsKeyCommand(const ZT_Event&) const { return false; }
  int32_t GetCommandFromKey(const ZT_Event&) const { return 0; }

  /// Called with the highlighted command, or gui::kSubmenuCommand, while the user browses the menus.
  void SetMenuSelectionTrackingCallback(SelectionCallback callback) { selectionCallback_ = callback; }
  SelectionCallback GetMenuSelectionTrackingCallback() const { return selectionCallback_; }

  static ZT_MenuBar* gInstance;
  /// Null until a menu is put into the bar.
  static std::shared_ptr<gui::Menu> gMenuBarH;
  static gui::Menu* m_pPaletteMenu;

 private:
  void LoadWinMenuBar(int32_t resourceNumber);
  void Build(const ZT_S_MenuBarResource& resource);
  void InsertIntoList(ZT_Menu* menu, size_t position);
  void ShowMenu(const ZT_Menu& menu, int32_t position, gui::Menu* into);
  void SetMenuEnabled(int16_t menuNumber, bool enabled);

  std::vector<ZT_Ref<ZT_Menu>> menus_;
  bool loaded_ = false;
  bool enableOnlyFirstFound_ = true;
  std::weak_ptr<gui::Widget> ownerWindow_;
  gui::AcceleratorTable accelerators_;
  std::unique_ptr<ZT_MenuBarWindow_Win> menuBarWindow_;
  SelectionCallback selectionCallback_ = nullptr;
};

/// Makes the menu bar, unless there is one.
void DoCreateMenuBar();

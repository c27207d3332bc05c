// The program's one menu bar: its menus, its context menus and all keyboard shortcuts. Indexes count from 0, and menus
// and items are handed out without a reference. The application deletes it. Main thread only.
#pragma once

#include <vector>

#include "ui/menus/accelerator_table.h"
#include "ui/menus/menu.h"

class CUI_MenuBar final : public CUI_Counted {
 public:
  ~CUI_MenuBar() override;

  /// Makes the bar when there is none.
  static CUI_MenuBar* Instance();

  bool countMenus(int32_t* count) const;
  bool countContextMenus(int32_t* count) const;
  /// These four report an error when there is no such menu.
  bool getMenu(int32_t index, CUI_Menu** menu) const;
  bool getContextMenu(int32_t index, CUI_Menu** menu) const;
  bool getMenu(const CXString& name, CUI_Menu** menu) const;
  bool getMenuByID(int32_t id, CUI_Menu** menu) const;
  /// A sub-menu is also found by the command of the entry that opens it.
  bool getMenuAndSubMenuByID(int32_t id, CUI_Menu** menu) const;
  /// In the bar first, then in the context menus.
  bool getMenuItemByCommand(int32_t command, CUI_MenuItem** item) const;

  bool addMenu(CUI_Menu* menu) { return addMenu(static_cast<int32_t>(menus_.size()), menu); }
  bool addMenu(int32_t index, CUI_Menu* menu);
  bool addContextMenu(CUI_Menu* menu) { return addContextMenu(static_cast<int32_t>(contextMenus_.size()), menu); }
  bool addContextMenu(int32_t index, CUI_Menu* menu);
  /// Removes the first menu with the same id.
  bool removeMenu(const CUI_Menu* menu);
  bool removeMenuAt(int32_t index);
  bool removeMenuByID(int32_t id);
  bool removeContextMenu(const CUI_Menu* menu);
  /// Removes the menus and items of plug-ins, or disables those that are kept.
  bool cleanPLXItems();

  /// Whether a maximized document window shows its own menu beside the bar. That takes no place in the bar.
  static bool hasSystemMenu();

  /// Changes of the shortcuts take effect at once.
  void addShortcut(int32_t command, uint16_t key, uint32_t modifiers) { accelerators_.add(command, modifiers, key); }
  void removeShortcut(int32_t command) { accelerators_.remove(command); }
  const gui::AcceleratorTable& getAccelerators() const { return accelerators_.getAcceleratorTable(); }

  static inline CUI_MenuBar* gInstance = nullptr;

 private:
  using CUI_MenuPtrArray = std::vector<CUI_MenuPtr>;

  CUI_MenuBar();
  int32_t indexOfID(int32_t id) const;

  CUI_AcceleratorTable accelerators_;
  CUI_MenuPtrArray contextMenus_;
  CUI_MenuPtrArray menus_;
};

// A menu of the bar, a sub-menu or a pop-up, with its items. It is attached once it has a framework menu, and from then
// on shows every change. Indexes count from 0, and items are handed out without a reference. See CUI_MenuNode for
// ownership and threads.
#pragma once

#include <functional>
#include <vector>

#include "framework/menus/menu.h"
#include "ui/menus/menu_item.h"

/// The menu that lists the open windows.
inline constexpr int32_t kWindowsMenuID = 142;

/// The framework menu of a CUI_Menu, which it may outlive.
class CUI_ZTMenu final : public ZT_Menu {
 public:
  explicit CUI_ZTMenu(CUI_Menu* owner) : owner_(owner) {}

  void doMenuOpenedCallback();
  void forgetOwner() { owner_ = nullptr; }

 private:
  CUI_Menu* owner_;
};

class CUI_Menu final : public CUI_MenuNode {
 public:
  static constexpr int32_t kNoID = -1;

  ~CUI_Menu() override;

  /// An id for a menu that is made at run time. Any thread.
  static int32_t getNextMenuID();

  /// A pop-up is attached at once.
  bool initialize(int32_t id, const CXString& name, bool popup = false);
  /// Also its items and sub-menus.
  void invalidate();
  /// Lets go of the framework menu.
  void finalize();

  int32_t getID() const { return id_; }
  const CXString& getName() const { return name_; }
  bool setName(const CXString& name);
  /// Also with the first "&" left out of the menu's name.
  bool hasName(const CXString& name) const;
  bool isSubMenu() const { return parentItem_ != nullptr; }
  /// The entry that opens the sub-menu; null for another menu.
  CUI_MenuItem* getParentItem() const { return parentItem_; }
  bool isAttached() const { return valid_ && menu_; }
  /// Null while the menu is not attached.
  CUI_ZTMenu* getZTMenu() const { return menu_.get(); }

  bool attachToMenuBar();
  bool attachToMenuItem(CUI_MenuItem* item);

  bool countMenuItems(int32_t* count) const;
  bool getMenuItem(int32_t index, CUI_MenuItem** item) const;
  /// Also finds a name with its first "&" left out.
  bool getMenuItem(const CXString& name, CUI_MenuItem** item) const;
  /// Among the menu's own items.
  bool getMenuItemByID(int32_t command, CUI_MenuItem** item) const;
  /// These two search the sub-menus too, depth first.
  bool getMenuItemByCommand(int32_t command, CUI_MenuItem** item) const;
  bool getSubMenuByID(int32_t idOrCommand, CUI_Menu** menu) const;

  bool addMenuItem(CUI_MenuItem* item) { return addMenuItem(size(), item); }
  bool addMenuItem(int32_t index, CUI_MenuItem* item);
  bool addSeparator() { return addSeparator(size()); }
  bool addSeparator(int32_t index);
  bool addSubMenu(int32_t command, CUI_Menu* subMenu) { return addSubMenu(size(), command, subMenu); }
  bool addSubMenu(int32_t index, int32_t command, CUI_Menu* subMenu);
  bool removeMenuItem(const CUI_MenuItem* item);
  bool removeMenuItemAt(int32_t index);
  bool removeMenuItemByID(int32_t command);

  /// Also of the entry that opens the menu, and of all items.
  bool setEnabled(bool enabled) override;
  /// Removes the items of plug-ins here and in the sub-menus, or disables those that are kept.
  bool cleanPLXItems();

  void SetIsContextMenu() { isContextMenu_ = true; }
  /// Also true below a context menu.
  bool GetIsContextMenu() const;

  /// Called just before the menu opens.
  void setMenuOpenedCallback(std::function<void(CUI_Menu*)> callback) { onOpened_ = std::move(callback); }
  void doMenuOpenedCallback();

 private:
  friend class CUI_MenuItem;

  int32_t size() const { return static_cast<int32_t>(items_.size()); }
  int32_t indexOf(const CUI_MenuItem* item) const;
  void attachItems();
  void addUIMenuItem(int32_t index, CUI_MenuItem* item);
  void showTitleInBar();

  ZT_Ref<CUI_ZTMenu> menu_;
  CUI_MenuItem* parentItem_ = nullptr;
  std::vector<CUI_MenuItemPtr> items_;
  int32_t id_ = kNoID;
  CXString name_;
  bool popup_ = false;
  bool isContextMenu_ = false;
  std::function<void(CUI_Menu*)> onOpened_;
};

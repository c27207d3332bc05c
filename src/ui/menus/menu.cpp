/*
 * Keeps menus as a tree of items and mirrors it into the framework's menus that are shown. A menu
 * may be filled before it has a framework menu; attaching it builds one from the items so far, and
 * from then on additions and removals are made in both. Items and sub-menus point at each other,
 * and these links are checked before a sub-menu is followed. Once a menu is invalidated, its
 * operations refuse and return false.
 */
#include "ui/menus/menu.h"

#include <algorithm>

#include "framework/menus/menu_bar.h"

namespace {

// Names match with or without the marker of the access key: "&File" is found as "File". Just the
// first marker is taken out.
bool isNamed(const CXString& name, const CXString& wanted) {
  if (name == wanted) return true;
  const int32_t marker = name.indexOf(u'&');
  return marker != CXString::kNotFound && name.substring(0, marker) + name.substring(marker + 1) == wanted;
}

template <class Predicate>
bool findItem(const std::vector<CUI_MenuItemPtr>& items, Predicate matches, CUI_MenuItem** found) {
  // Separators are passed over. On a miss `found` keeps its value.
  const auto item = std::ranges::find_if(items, [&](CUI_MenuItem* it) { return !it->isSeparator() && matches(*it); });
  if (item != items.end()) *found = *item;
  return item != items.end();
}

// Declared ahead because it and leadsTo call each other down the tree. A menu that contained
// itself would keep them going without end, which is why the adding methods check for it.
bool opens(const CUI_MenuItem& item, const CUI_Menu* menu);

/// Whether `menu` is the one wanted, or lies below it. Such a menu must not be added to the one wanted.
bool leadsTo(const CUI_Menu* menu, const CUI_Menu* wanted) {
  if (menu == wanted) return true;
  CUI_MenuItem* item = nullptr;
  for (int32_t index = 0; menu->getMenuItem(index, &item); ++index) {
    if (opens(*item, wanted)) return true;
  }
  return false;
}

bool opens(const CUI_MenuItem& item, const CUI_Menu* menu) {
  CUI_Menu* subMenu = nullptr;
  return item.getSubMenu(&subMenu) && leadsTo(subMenu, menu);
}

}  // namespace

void CUI_ZTMenu::doMenuOpenedCallback() {
  // The owner is gone once CUI_Menu::finalize has run, though the framework's menu may still be
  // opened.
  if (owner_) owner_->doMenuOpenedCallback();
}

CUI_Menu::~CUI_Menu() {
  finalize();
  for (const auto& item : items_) item->detach();
}

int32_t CUI_Menu::getNextMenuID() {
  // Above the ids of the menu files, the Windows menu's among them.
  constexpr int32_t kFirstRunTimeID = 150;
  // The first call gives 150, the next 151. The counter is atomic, so two threads cannot get the
  // same id.
  static std::atomic<int32_t> next = kFirstRunTimeID;
  return next++;
}

bool CUI_Menu::initialize(int32_t id, const CXString& name, bool popup) {
  if (!valid_) return false;
  id_ = id;
  name_ = name;
  popup_ = popup;
  // A popup gets its framework menu at once, and others when they are attached to the bar or to an
  // item.
  if (popup) attachItems();
  return true;
}

void CUI_Menu::invalidate() {
  for (const auto& item : items_) {
    // The sub-menu is reached through its item, so it has to be invalidated before the item is.
    if (item->subMenu_ && item->checkConsistency()) item->subMenu_->invalidate();
    item->invalidate();
  }
  valid_ = false;
}

void CUI_Menu::finalize() {
  // The framework's menu is not deleted here, just cut loose, so that it no longer calls back into
  // this object.
  if (menu_) menu_->forgetOwner();
  menu_ = nullptr;
}

// ---- The name

bool CUI_Menu::setName(const CXString& name) {
  if (!valid_) return false;
  name_ = name;
  if (menu_) menu_->SetMenuTitle(name);
  // A sub-menu shows its name as the text of the item that opens it, so the item takes over. A
  // menu without such an item has its title in the bar.
  if (parentItem_) return parentItem_->setName(name);
  showTitleInBar();
  return true;
}

void CUI_Menu::showTitleInBar() {
  if (!menu_) return;
  for (gui::Menu* bar : {ZT_MenuBar::GetPlatformMenuBar(), ZT_MenuBar::GetPaletteMenu()}) {
    if (!bar) continue;
    for (gui::MenuItem& title : bar->items) {
      // The titles carry no link to this object, so the right one is found by its platform menu.
      if (title.submenu.get() == menu_->GetMenuHandle()) title.text = name_.view();
    }
  }
  ZT_MenuBar::Instance()->Refresh();
}

bool CUI_Menu::hasName(const CXString& name) const { return isNamed(name_, name); }

// ---- Attaching

bool CUI_Menu::attachToMenuBar() {
  if (valid_) attachItems();
  return valid_;
}

bool CUI_Menu::attachToMenuItem(CUI_MenuItem* item) {
  if (!valid_ || !item || !item->checkConsistency()) return false;
  // The links are set in both directions before the items are built, since GetIsContextMenu climbs
  // through parentItem_.
  parentItem_ = item;
  item->subMenu_ = this;
  attachItems();
  return true;
}

void CUI_Menu::attachItems() {
  // Attaching again changes nothing, or the items would be built twice.
  if (menu_) return;
  menu_ = new CUI_ZTMenu(this);
  menu_->CreateNewPlatformMenu(static_cast<int16_t>(id_), name_, popup_);
  for (int32_t index = 0; index < size(); ++index) addUIMenuItem(index, items_[index]);
}

void CUI_Menu::addUIMenuItem(int32_t index, CUI_MenuItem* item) {
  // The framework inserts after a position counted from 1, so index 0 means after 0, at the front.
  const auto after = static_cast<int16_t>(index);
  // Depends on the sub-menu having its framework menu already. Without one, the item is inserted
  // as plain text.
  if (ZT_Menu* subMenu = item->subMenu_ ? item->subMenu_->getZTMenu() : nullptr) {
    ZT_MenuBar::Instance()->AddMenuToList(subMenu);
    menu_->InsertSubmenu(*subMenu, item->getCommand(), after);
  } else if (item->isSeparator()) {
    menu_->InsertSeperator(after);
  } else {
    menu_->InsertItem_Unicode(item->getName(), item->getCommand(), after);
  }
  item->attachToMenu(this);
}

// ---- Finding

int32_t CUI_Menu::indexOf(const CUI_MenuItem* item) const {
  // Gives size() for an item that is not here, which removeMenuItem relies on.
  return static_cast<int32_t>(std::ranges::find(items_, item, &CUI_MenuItemPtr::get) - items_.begin());
}

bool CUI_Menu::countMenuItems(int32_t* count) const {
  if (valid_) *count = size();
  return valid_;
}

bool CUI_Menu::getMenuItem(int32_t index, CUI_MenuItem** item) const {
  if (!valid_ || index < 0 || index >= size()) return false;
  *item = items_[index];
  return true;
}

bool CUI_Menu::getMenuItem(const CXString& name, CUI_MenuItem** item) const {
  const auto named = [&name](const CUI_MenuItem& candidate) { return isNamed(candidate.getName(), name); };
  return valid_ && findItem(items_, named, item);
}

// Looks in this menu alone, and command 0 finds nothing. getMenuItemByCommand also goes down into
// sub-menus.
bool CUI_Menu::getMenuItemByID(int32_t command, CUI_MenuItem** item) const {
  const auto sends = [command](const CUI_MenuItem& candidate) { return candidate.getCommand() == command; };
  return valid_ && command != 0 && findItem(items_, sends, item);
}

bool CUI_Menu::getMenuItemByCommand(int32_t command, CUI_MenuItem** item) const {
  if (!valid_) return false;
  for (const auto& candidate : items_) {
    if (candidate->getCommand() == command) {
      *item = candidate;
      return true;
    }
    if (!candidate->subMenu_) continue;
    // A broken link ends the whole search, even if a later item would match.
    if (!candidate->checkConsistency()) return false;
    if (candidate->subMenu_->getMenuItemByCommand(command, item)) return true;
  }
  return false;
}

bool CUI_Menu::getSubMenuByID(int32_t idOrCommand, CUI_Menu** menu) const {
  if (!valid_) return false;
  for (const auto& item : items_) {
    if (!item->subMenu_) continue;
    if (!item->checkConsistency()) return false;
    // Either number will do: the command of the opening item or the id of the sub-menu itself.
    if (item->getCommand() == idOrCommand || item->subMenu_->id_ == idOrCommand) return item->getSubMenu(menu);
    if (item->subMenu_->getSubMenuByID(idOrCommand, menu)) return true;
  }
  return false;
}

// ---- Adding and removing

bool CUI_Menu::addMenuItem(int32_t index, CUI_MenuItem* item) {
  if (!valid_ || !item || !item->checkConsistency() || index < 0 || index > size()) return false;
  // An item whose sub-menu leads back here would close a loop. An index equal to size() is allowed
  // and appends.
  if (opens(*item, this)) return false;
  items_.emplace(items_.begin() + index, item);
  item->parent_ = this;
  if (menu_) addUIMenuItem(index, item);
  return true;
}

// The temporary pointer holds the new item, so it is released if addMenuItem refuses it.
bool CUI_Menu::addSeparator(int32_t index) { return addMenuItem(index, CUI_MenuItemPtr(new CUI_MenuItem)); }

bool CUI_Menu::addSubMenu(int32_t index, int32_t command, CUI_Menu* subMenu) {
  if (!valid_ || !subMenu || index < 0 || index > size() || leadsTo(subMenu, this)) return false;
  const CUI_MenuItemPtr item = new CUI_MenuItem;
  item->initialize(command, subMenu->getName());
  item->parent_ = this;  // So that the sub-menu's items know whether they lie in a context menu.
  // The sub-menu is attached first, so that addUIMenuItem finds its framework menu and inserts it
  // as a sub-menu.
  return subMenu->attachToMenuItem(item) && addMenuItem(index, item);
}

bool CUI_Menu::removeMenuItem(const CUI_MenuItem* item) {
  if (!item) return false;
  const int32_t index = indexOf(item);
  // If this very object is not in the menu, an item with the same command is removed in its place.
  return index < size() ? removeMenuItemAt(index) : removeMenuItemByID(item->getCommand());
}

bool CUI_Menu::removeMenuItemAt(int32_t index) {
  CUI_MenuItem* item = nullptr;
  if (!getMenuItem(index, &item) || (item->subMenu_ && !item->checkConsistency())) return false;
  // The framework counts from 1: index 2 is its item 3.
  if (menu_) menu_->RemoveItem(static_cast<int16_t>(index + 1));
  if (item->subMenu_) ZT_MenuBar::Instance()->RemoveMenu(item->subMenu_->getZTMenu(), false);
  item->detach();
  // Comes last, since it may release the item that the lines above still use.
  items_.erase(items_.begin() + index);
  return true;
}

bool CUI_Menu::removeMenuItemByID(int32_t command) {
  CUI_MenuItem* item = nullptr;
  return getMenuItemByID(command, &item) && removeMenuItemAt(indexOf(item));
}

bool CUI_Menu::cleanPLXItems() {
  if (!valid_) return false;
  // Runs backwards, because a removal shifts the items behind it and a forward loop would skip
  // one. Sub-menus are cleaned before their own item is judged, and kept items are disabled
  // instead of removed.
  for (int32_t index = size() - 1; index >= 0; --index) {
    CUI_MenuItem& item = *items_[index];
    if (item.subMenu_ && !(item.checkConsistency() && item.subMenu_->cleanPLXItems())) return false;
    if (item.isPLX() && !(item.isKept() ? item.setEnabled(false) : removeMenuItemAt(index))) return false;
  }
  return true;
}

// ---- State

bool CUI_Menu::setEnabled(bool enabled) {
  if (!valid_) return false;
  enabled_ = enabled;
  if (parentItem_) parentItem_->showEnabled(enabled);
  // Stops at the first item that fails, so those after it keep their state.
  return std::ranges::all_of(items_, [enabled](CUI_MenuItem* item) { return item->setEnabled(enabled); });
}

bool CUI_Menu::GetIsContextMenu() const {
  // A sub-menu need not carry the flag itself: the question climbs through the opening items to
  // the outermost menu.
  return isContextMenu_ || (parentItem_ && parentItem_->parent_ && parentItem_->parent_->GetIsContextMenu());
}

void CUI_Menu::doMenuOpenedCallback() {
  // A copy, since the callback may replace itself.
  if (const auto callback = onOpened_; callback && valid_) callback(this);
}

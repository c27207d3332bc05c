#include "apps/folionix/java/context_menus.h"

#include "apps/folionix/shell/application.h"
#include "ui/menus/menu_item.h"

namespace {

std::vector<CUI_MenuItemPtr> itemsOf(const CUI_Menu& menu) {
  std::vector<CUI_MenuItemPtr> items;
  int32_t count = 0;
  menu.countMenuItems(&count);
  for (int32_t index = 0; index < count; ++index) {
    CUI_MenuItem* item = nullptr;
    if (menu.getMenuItem(index, &item)) items.emplace_back(item);
  }
  return items;
}

/// An item lies in one menu only. The copy has the same command, which leads back to the item.
void addCopy(CUI_Menu& menu, int32_t index, const CUI_MenuItem& item) {
  CUI_Menu* subMenu = nullptr;
  if (item.hasSubMenu() && item.getSubMenu(&subMenu)) {
    const CUI_MenuPtr copy(new CUI_Menu);
    copy->initialize(CUI_Menu::getNextMenuID(), item.getName());
    int32_t end = 0;
    for (const CUI_MenuItemPtr& inner : itemsOf(*subMenu)) addCopy(*copy, end++, *inner);
    menu.addSubMenu(index, item.getCommand(), copy);
  } else {
    const CUI_MenuItemPtr copy(new CUI_MenuItem);
    copy->initialize(item.getCommand(), item.getName());
    menu.addMenuItem(index, copy);
  }
}

}  // namespace

CUI_MenuPtr HeldContextMenus::get(const ContextMenuPlace& place, const std::function<CUI_MenuPtr()>& make) {
  std::erase_if(menus_,
                [](const Held& held) { return !CApplication::Instance()->FindCollectionWindow(held.place.windowID); });
  const auto found = std::ranges::find(menus_, place, &Held::place);
  if (found != menus_.end()) return found->menu;
  const CUI_MenuPtr menu = make();
  if (menu) menus_.push_back({place, menu, itemsOf(*menu)});
  return menu;
}

void HeldContextMenus::apply(const ContextMenuPlace& place, CUI_Menu& menu) const {
  const auto held = std::ranges::find(menus_, place, &Held::place);
  if (held == menus_.end()) return;
  for (const CUI_MenuItemPtr& item : held->own) {
    if (item->peekParentMenu() != held->menu) menu.removeMenuItemByID(item->getCommand());
  }
  int32_t index = 0;
  for (const CUI_MenuItemPtr& item : itemsOf(*held->menu)) {
    int32_t count = 0;
    menu.countMenuItems(&count);
    if (std::ranges::count(held->own, item) == 0) addCopy(menu, std::min(index, count), *item);
    ++index;
  }
}

CUI_MenuItem* HeldContextMenus::findItem(int32_t command) const {
  CUI_MenuItem* item = nullptr;
  for (const Held& held : menus_) {
    if (held.menu->getMenuItemByCommand(command, &item)) return item;
  }
  return nullptr;
}

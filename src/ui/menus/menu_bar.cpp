#include "ui/menus/menu_bar.h"

#include <algorithm>

#include "base/error/error.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window.h"

namespace {

constexpr Error kNoSuchMenu = Error::kBadSize;

using Menus = std::vector<CUI_MenuPtr>;

bool holds(const Menus& menus, int32_t index) { return index >= 0 && index < std::ssize(menus); }

bool handOut(const Menus& menus, int32_t index, CUI_Menu** menu) {
  if (!holds(menus, index)) return fail(Error::kIndexOutOfRange);
  *menu = menus[index];
  return true;
}

void takeOffScreen(ZT_Menu* menu) {
  gui::Menu* bar = ZT_MenuBar::GetPaletteMenu() ? ZT_MenuBar::GetPaletteMenu() : ZT_MenuBar::GetPlatformMenuBar();
  const auto opensMenu = [menu](const gui::MenuItem& title) { return title.submenu.get() == menu->GetMenuHandle(); };
  if (bar) std::erase_if(bar->items, opensMenu);
  ZT_MenuBar::Instance()->RemoveMenu(menu, true);
}

}  // namespace

CUI_MenuBar::CUI_MenuBar() {
  gInstance = this;
  AddRef();
  ZT_MenuBar::Init();
  accelerators_.setCallback([this] { ZT_MenuBar::Instance()->SetAcceleratorTable(getAccelerators()); });
}

CUI_MenuBar::~CUI_MenuBar() {
  gInstance = nullptr;
  if (ZT_MenuBar::gInstance) ZT_MenuBar::gInstance->SetAcceleratorTable({});
}

CUI_MenuBar* CUI_MenuBar::Instance() { return gInstance ? gInstance : new CUI_MenuBar; }

bool CUI_MenuBar::hasSystemMenu() {
  const ZT_Window* top = ZT_Desktop::Instance()->GetTopRegularWindow();
  return top && top->IsWindowMaximized() && !ZT_MenuBar::GetPaletteMenu();
}

// ---- Finding

bool CUI_MenuBar::countMenus(int32_t* count) const {
  *count = static_cast<int32_t>(menus_.size());
  return true;
}

bool CUI_MenuBar::countContextMenus(int32_t* count) const {
  *count = static_cast<int32_t>(contextMenus_.size());
  return true;
}

int32_t CUI_MenuBar::indexOfID(int32_t id) const {
  return static_cast<int32_t>(std::ranges::find(menus_, id, [](CUI_Menu* menu) { return menu->getID(); }) -
                              menus_.begin());
}

bool CUI_MenuBar::getMenu(int32_t index, CUI_Menu** menu) const { return handOut(menus_, index, menu); }

bool CUI_MenuBar::getContextMenu(int32_t index, CUI_Menu** menu) const { return handOut(contextMenus_, index, menu); }

bool CUI_MenuBar::getMenu(const CXString& name, CUI_Menu** menu) const {
  const auto found = std::ranges::find_if(menus_, [&name](CUI_Menu* candidate) { return candidate->hasName(name); });
  if (found == menus_.end()) return fail(kNoSuchMenu);
  *menu = *found;
  return true;
}

bool CUI_MenuBar::getMenuByID(int32_t id, CUI_Menu** menu) const {
  const int32_t index = indexOfID(id);
  if (id == 0 || !holds(menus_, index)) return fail(kNoSuchMenu);
  return getMenu(index, menu);
}

bool CUI_MenuBar::getMenuAndSubMenuByID(int32_t id, CUI_Menu** menu) const {
  if (id == 0) return false;
  for (const auto& candidate : menus_) {
    if (candidate->getID() == id) {
      *menu = candidate;
      return true;
    }
    if (candidate->getSubMenuByID(id, menu)) return true;
  }
  return false;
}

bool CUI_MenuBar::getMenuItemByCommand(int32_t command, CUI_MenuItem** item) const {
  const auto hasIt = [=](CUI_Menu* menu) { return menu->getMenuItemByCommand(command, item); };
  return command >= 0 && (std::ranges::any_of(menus_, hasIt) || std::ranges::any_of(contextMenus_, hasIt));
}

// ---- Adding and removing

bool CUI_MenuBar::addMenu(int32_t index, CUI_Menu* menu) {
  if (index < 0 || index > std::ssize(menus_)) return fail(Error::kIndexOutOfRange);
  if (!menu || !menu->attachToMenuBar()) return false;
  ZT_MenuBar::Instance()->InsertMenuAt(menu->getZTMenu(), static_cast<int16_t>(index));
  menus_.emplace(menus_.begin() + index, menu);
  return true;
}

bool CUI_MenuBar::addContextMenu(int32_t index, CUI_Menu* menu) {
  if (index < 0 || index > std::ssize(contextMenus_)) return fail(Error::kIndexOutOfRange);
  if (menu) contextMenus_.emplace(contextMenus_.begin() + index, menu);
  return menu != nullptr;
}

bool CUI_MenuBar::removeMenu(const CUI_Menu* menu) {
  return (menu && removeMenuByID(menu->getID())) || reportError(kNoSuchMenu);
}

bool CUI_MenuBar::removeMenuAt(int32_t index) {
  if (!holds(menus_, index)) return false;
  if (ZT_Menu* shown = menus_[index]->getZTMenu()) takeOffScreen(shown);
  menus_.erase(menus_.begin() + index);
  return true;
}

bool CUI_MenuBar::removeMenuByID(int32_t id) { return removeMenuAt(indexOfID(id)); }

bool CUI_MenuBar::removeContextMenu(const CUI_Menu* menu) {
  const auto found = std::ranges::find(contextMenus_, menu, &CUI_MenuPtr::get);
  if (found == contextMenus_.end()) return fail(kNoSuchMenu);
  contextMenus_.erase(found);
  return true;
}

bool CUI_MenuBar::cleanPLXItems() {
  for (auto index = static_cast<int32_t>(menus_.size()) - 1; index >= 0; --index) {
    CUI_Menu& menu = *menus_[index];
    if (!menu.cleanPLXItems()) return false;
    if (menu.isPLX() && !(menu.isKept() ? menu.setEnabled(false) : removeMenuAt(index))) return false;
  }
  return true;
}

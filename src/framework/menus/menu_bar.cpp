/*
 * Keeps the list of menus beside the platform menu bar and passes command requests on to the menus
 * that have the command. The two are separate: `menus_` holds the references and answers lookups,
 * while `gMenuBarH` holds the titles on show, which point to the menus' platform menus. ShowMenu
 * and SetMenuEnabled finish a change of the bar with Refresh, which needs an owner window to have
 * an effect. Commands are searched in list order, so that order decides which menu answers first.
 */
#include "framework/menus/menu_bar.h"

#include <algorithm>

#include "framework/app/environment.h"
#include "framework/windows/menu_bar_window.h"

namespace {

constexpr int32_t kAppend = -1;
/// The application menu and the two help menus.
constexpr int16_t kAlwaysEnabledMenus[] = {128, 501, 502};

// The answer is a borrowed pointer. It takes no reference, so it lasts only while the list or
// another holder keeps the menu.
template <class Predicate>
ZT_Menu* firstMenu(const std::vector<ZT_Ref<ZT_Menu>>& menus, Predicate matches) {
  const auto found = std::ranges::find_if(menus, matches, &ZT_Ref<ZT_Menu>::get);
  return found == menus.end() ? nullptr : found->get();
}

}  // namespace

ZT_MenuBar* ZT_MenuBar::gInstance = nullptr;
std::shared_ptr<gui::Menu> ZT_MenuBar::gMenuBarH;
gui::Menu* ZT_MenuBar::m_pPaletteMenu = nullptr;

void DoCreateMenuBar() {
  // The constructor stores the new object in gInstance, so the result of `new` is not needed here.
  if (!ZT_MenuBar::gInstance) new ZT_MenuBar;
}

ZT_MenuBar::ZT_MenuBar() {
  gInstance = this;
  gMenuBarH.reset();
}

ZT_MenuBar::~ZT_MenuBar() {
  DeleteMBWindow();
  menus_.clear();
  gMenuBarH.reset();
  // Cleared last: while it is set, a call of Instance() during the teardown finds this bar and
  // does not make a second one.
  gInstance = nullptr;
}

ZT_MenuBar* ZT_MenuBar::Instance() {
  DoCreateMenuBar();
  return gInstance;
}

void ZT_MenuBar::Init() { DoCreateMenuBar(); }

// ---- Showing

void ZT_MenuBar::SetOwnerWindow(gui::Widget* window) {
  // Held weakly, so the bar does not keep its window alive. Once the window is gone, or after a
  // null `window`, Refresh does nothing.
  ownerWindow_ = window ? window->weak() : std::weak_ptr<gui::Widget>();
  Refresh();
}

void ZT_MenuBar::Refresh() {
  if (gui::Widget* owner = GetOwnerWindow()) gui::showMenuBar(*owner, gMenuBarH);
}

void ZT_MenuBar::DeleteMBWindow() { menuBarWindow_.reset(); }

int16_t ZT_MenuBar::Height() const {
  return menuBarWindow_ && ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_OwnWindow ? menuBarWindow_->Height() : 0;
}

void ZT_MenuBar::ShowMenu(const ZT_Menu& menu, int32_t position, gui::Menu* into) {
  if (!into && !gMenuBarH) gMenuBarH = std::make_shared<gui::Menu>();
  // The title shares the menu's platform menu, so later changes of the items reach the bar without
  // a new title. The text is a copy, which SetMenuTitle does not change. A menu without a platform
  // menu is shown with an empty one that it does not itself hold.
  gui::Menu* items = menu.GetMenuHandle();
  (into ? into : gMenuBarH.get())
      ->insert(position, {.text = menu.GetMenuTitle().release(),
                          .command = gui::kSubmenuCommand,
                          .submenu = items ? items->shared_from_this() : std::make_shared<gui::Menu>()});
  Refresh();
}

void ZT_MenuBar::SetMenuEnabled(int16_t menuNumber, bool enabled) {
  const ZT_Menu* menu = GetZTMenu(menuNumber);
  if (!menu || !gMenuBarH) return;
  // By handle: the list also holds submenus, so places in it are not places in the bar.
  for (gui::MenuItem& title : gMenuBarH->items) {
    if (title.submenu.get() == menu->GetMenuHandle()) title.enabled = enabled;
  }
  Refresh();
}

// ---- The list

void ZT_MenuBar::InsertIntoList(ZT_Menu* menu, size_t position) {
  // A menu is listed once at most; a second call leaves it at its old place. Positions count from
  // 0 here, and one past the end appends.
  if (!menu || std::ranges::count(menus_, menu, &ZT_Ref<ZT_Menu>::get) != 0) return;
  menus_.emplace(menus_.begin() + static_cast<ptrdiff_t>(std::min(position, menus_.size())), menu);
}

void ZT_MenuBar::AddMenuToList(ZT_Menu* menu) { InsertIntoList(menu, menus_.size()); }

void ZT_MenuBar::AppendNewMenu(ZT_Menu* menu, bool addToBar) {
  AddMenuToList(menu);
  if (menu && addToBar) ShowMenu(*menu, kAppend, nullptr);
}

void ZT_MenuBar::InsertMenuA(ZT_Menu* menu, int16_t beforeNumber) {
  if (!menu) return;
  // For an unknown number the index is 0, and 0 - 1 is kAppend, so the title goes last. For a menu
  // at index 3 the title goes to position 2, counted from 0.
  const int16_t index = GetMenuIndex(beforeNumber);
  InsertIntoList(menu, index);
  ShowMenu(*menu, index - 1, nullptr);
}

void ZT_MenuBar::InsertMenuAt(ZT_Menu* menu, int16_t position) {
  if (!menu) return;
  // With three menus listed, a position of 9 becomes 3 and one of -2 becomes 0.
  const auto place = std::clamp<int16_t>(position, 0, GetNumberMenus());
  InsertIntoList(menu, place);
  ShowMenu(*menu, place, m_pPaletteMenu);
}

void ZT_MenuBar::RemoveMenu(ZT_Menu* menu, bool redraw) {
  // This drops the list's reference, which may be the last one, so a caller without a reference of
  // its own must not use `menu` afterwards.
  std::erase_if(menus_, [menu](const ZT_Ref<ZT_Menu>& entry) { return entry.get() == menu; });
  if (redraw) Refresh();
}

int16_t ZT_MenuBar::GetMenuIndex(int16_t menuNumber) const {
  const auto found = std::ranges::find(menus_, menuNumber, [](const auto& menu) { return menu->GetMenuID(); });
  // 0 means not found, and GetZTMenuAt turns it into null. Of several menus with the same number
  // the first one counts.
  return static_cast<int16_t>(found == menus_.end() ? 0 : found - menus_.begin() + 1);
}

int16_t ZT_MenuBar::GetMenuIDAt(int16_t index) const {
  const ZT_Menu* menu = GetZTMenuAt(index);
  return menu ? menu->GetMenuID() : 0;
}

ZT_Menu* ZT_MenuBar::GetZTMenuAt(int16_t index) const {
  return index >= 1 && index <= GetNumberMenus() ? menus_[index - 1].get() : nullptr;
}

ZT_Menu* ZT_MenuBar::GetZTMenu(int16_t menuNumber) const { return GetZTMenuAt(GetMenuIndex(menuNumber)); }

// The argument type picks the lookup: int16_t is a menu number, int32_t a command. A plain int
// lands here, so a menu number must be passed as int16_t.
ZT_Menu* ZT_MenuBar::GetZTMenu(int32_t command) const {
  return firstMenu(menus_, [command](const ZT_Menu* menu) { return menu->GetItemFromCommand(command) != 0; });
}

ZT_Menu* ZT_MenuBar::GetMenuFromPlatformHandle(const gui::Menu* handle) const {
  // Without the test of `handle`, null would match the first menu that has no platform menu.
  return firstMenu(menus_, [handle](const ZT_Menu* menu) { return handle && menu->GetMenuHandle() == handle; });
}

// ---- Commands

void ZT_MenuBar::EnableMenuCommand(int32_t command) {
  for (const auto& menu : menus_) {
    // By default the search ends at the first menu that has the command, and later menus with the
    // same command keep their state. With the flag off, the loop reaches them all.
    if (menu->EnableCommand(command) && enableOnlyFirstFound_) return;
  }
}

void ZT_MenuBar::DisableMenuCommand(int32_t command) {
  for (const auto& menu : menus_) {
    if (menu->DisableCommand(command) && enableOnlyFirstFound_) return;
  }
}

void ZT_MenuBar::DisableAllCommands() {
  for (const auto& menu : menus_) {
    if (std::ranges::count(kAlwaysEnabledMenus, menu->GetMenuID()) == 0) menu->DisableAllCommands();
  }
}

bool ZT_MenuBar::IsCommandDisabled(int32_t command) const {
  const auto enables = [command](const ZT_Menu* menu) {
    return menu->IsItemEnabled(menu->GetItemFromCommand(command));
  };
  // The first test keeps a command that no menu has from counting as disabled. If one menu has the
  // command disabled and another has it enabled, the answer is false.
  return GetZTMenu(command) && !firstMenu(menus_, enables);
}

int32_t ZT_MenuBar::FindMenuCommand(int16_t menuNumber, int16_t item) const {
  const ZT_Menu* menu = GetZTMenu(menuNumber);
  return menu ? menu->GetCommand(item) : 0;
}

void ZT_MenuBar::SetItemMark(int32_t command, int16_t mark, bool on) {
  // Marks and texts go to the first menu with the command, whatever enableOnlyFirstFound_ says.
  if (ZT_Menu* menu = GetZTMenu(command)) menu->SetItemMark(command, mark, on);
}

void ZT_MenuBar::GetItemText(int32_t command, std::string& text) {
  if (ZT_Menu* menu = GetZTMenu(command)) menu->GetItemText(command, text);
}

void ZT_MenuBar::GetItemText_Unicode(int32_t command, CXString& text) {
  if (ZT_Menu* menu = GetZTMenu(command)) menu->GetItemText_Unicode(command, text);
}

void ZT_MenuBar::SetItemText(int32_t command, const std::string& text) {
  if (ZT_Menu* menu = GetZTMenu(command)) menu->SetItemText(command, text);
}

void ZT_MenuBar::SetItemText_Unicode(int32_t command, const CXString& text) {
  if (ZT_Menu* menu = GetZTMenu(command)) menu->SetItemText_Unicode(command, text);
}

/*
 * Wraps a platform menu and reaches its items by position, counted from 1, or by command. Most
 * calls that take a command look up its position and go on with the positional form. ItemAt turns
 * a position into the platform's index, and its callers test the answer for null, so a missing
 * item is passed over. Menus made from a resource replace the submenu markers in their texts with
 * real submenus during construction. The platform menu is held by shared pointer, so several menu
 * objects can work on the same one.
 */
#include "framework/menus/menu.h"

#include <algorithm>

#include "base/text/number_text.h"
#include "base/text/utf8.h"
#include "base/util/scope_guard.h"
#include "framework/events/main_loop.h"
#include "framework/graphics/icon.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_resources.h"
#include "framework/windows/window.h"

namespace {

constexpr std::u16string_view kSubmenuMarker = u"[HIERARCHICAL";
constexpr size_t kSubmenuNumberDigits = 3;
constexpr int16_t kAppend = -1;

/// The resource menus being built, so that one which names itself does not recurse without end.
std::vector<int16_t> gMenusBeingExpanded;

}  // namespace

bool ZT_Menu::gCreateAcceleratorsWhileLoading = true;

ZT_Menu::ZT_Menu(int16_t menuNumber, const CXString& title, bool asPopup, bool) : number_(menuNumber), title_(title) {
  // A resource takes precedence over `asPopup`. With neither, menu_ stays null, which the other
  // methods have to allow for.
  if (const ZT_MenuResource* resource = ZT_MenuResources::FindMenu(menuNumber)) {
    menu_ = ZT_MenuResources::MakePlatformMenu(*resource);
    // The number must be listed before the items are expanded, since expanding builds further
    // menus that check this list. The guard takes it off again however the block is left.
    gMenusBeingExpanded.push_back(menuNumber);
    const ScopeGuard done([] { gMenusBeingExpanded.pop_back(); });
    ExpandHierarchicalItems();
  } else if (asPopup) {
    menu_ = std::make_shared<gui::Menu>();
  }
}

ZT_Menu::ZT_Menu(int16_t menuNumber, const CXString& title, std::shared_ptr<gui::Menu> handle, bool)
    : menu_(std::move(handle)), number_(menuNumber), title_(title) {}

void ZT_Menu::CreateNewPlatformMenu(int16_t menuNumber, const CXString& title, bool) {
  number_ = menuNumber;
  title_ = title;
  // Replaces the pointer of this object alone; whoever shares the former platform menu keeps it.
  menu_ = std::make_shared<gui::Menu>();
}

void ZT_Menu::ExpandHierarchicalItems() {
  for (int16_t number = 1; number <= GetNumberItems(); ++number) {
    gui::MenuItem& item = *ItemAt(number);
    const size_t bracket = item.text.find(u'[');
    // compare answers 0 for a match, so an item whose first bracket does not begin the marker is
    // left untouched.
    if (bracket == std::u16string::npos || item.text.compare(bracket, kSubmenuMarker.size(), kSubmenuMarker)) continue;
    // For "Zoom[HIERARCHICAL130]" the bracket is at 4, the digits are "130" and the text is cut to
    // "Zoom".
    const std::u16string digits = item.text.substr(bracket + kSubmenuMarker.size(), kSubmenuNumberDigits);
    const auto submenuNumber = static_cast<int16_t>(text::parseInteger(text::toUtf8(digits)));
    item.text.resize(bracket);
    // If menu 130 names 131 and that names 130 again, the inner item stops here. Its marker is
    // already cut off, and it stays without a submenu.
    if (std::ranges::count(gMenusBeingExpanded, submenuNumber) != 0) continue;
    // Passing true for `asPopup` gives an empty submenu when the number has no resource.
    const ZT_Ref submenu(new ZT_Menu(submenuNumber, item.text, true));
    ZT_MenuBar::Instance()->AddMenuToList(submenu.get());
    item.submenu = submenu->menu_;
  }
}

// ---- Queries

gui::MenuItem* ZT_Menu::ItemAt(int32_t item) const { return menu_ ? menu_->at(item - 1) : nullptr; }

int16_t ZT_Menu::GetNumberItems() const {
  // The limit of 32766 lets an int16_t counter step past the last item without overflowing, which
  // the loops up to the count rely on.
  return static_cast<int16_t>(menu_ ? std::min<size_t>(menu_->items.size(), INT16_MAX - 1) : 0);
}

int32_t ZT_Menu::GetCommand(int16_t item) const { return ItemAt(item) ? ItemAt(item)->command : 0; }

// The first match wins, and 0 means none, as positions start at 1. Separators from InsertSeperator
// carry command 0, so a search for 0 can find one.
int16_t ZT_Menu::GetItemFromCommand(int32_t command) const {
  for (int16_t item = 1, count = GetNumberItems(); item <= count; ++item) {
    if (menu_->items[item - 1].command == command) return item;
  }
  return 0;
}

bool ZT_Menu::IsSeparator(int16_t item) const { return ItemAt(item) && ItemAt(item)->separator; }

bool ZT_Menu::IsSubmenu(int16_t item) const { return ItemAt(item) && ItemAt(item)->submenu; }

bool ZT_Menu::IsItemEnabled(int16_t item) const { return ItemAt(item) && ItemAt(item)->enabled; }

// ---- Enabling

bool ZT_Menu::SetCommandEnabled(int32_t command, bool enabled) {
  if (!menu_) return false;
  bool found = false;
  // Goes on after a match, because several items may carry the same command. Items inside submenus
  // are not searched.
  for (gui::MenuItem& item : menu_->items) {
    if (item.command != command) continue;
    item.enabled = enabled;
    found = true;
  }
  return found;
}

void ZT_Menu::EnableAllCommands() {
  for (int16_t item = GetNumberItems(); item > 0; --item) EnableMenuItem(item);
}

void ZT_Menu::DisableAllCommands() {
  for (int16_t item = GetNumberItems(); item > 0; --item) DisableMenuItem(item);
}

void ZT_Menu::EnableMenuItem(int16_t item) {
  if (gui::MenuItem* entry = ItemAt(item)) entry->enabled = true;
}

void ZT_Menu::DisableMenuItem(int16_t item) {
  if (gui::MenuItem* entry = ItemAt(item)) entry->enabled = false;
}

// ---- Adding and removing

void ZT_Menu::AppendItem_Unicode(const CXString& text, int32_t command) {
  // A text of "-" stays an ordinary item here, unlike in InsertItem_Unicode.
  if (menu_) menu_->insert(kAppend, {.text = std::u16string(text.view()), .command = command});
}

void ZT_Menu::AppendSeperator() { InsertSeperator(kAppend); }

void ZT_Menu::InsertItem(const std::string& text, int32_t command, int16_t afterItem) {
  InsertItem_Unicode(text, command, afterItem);
}

void ZT_Menu::InsertItem_Unicode(const CXString& text, int32_t command, int16_t afterItem) {
  if (!menu_) return;
  // A lone hyphen asks for a separator, which is stored with an empty text.
  const bool separator = text.view() == u"-";
  menu_->insert(afterItem,
                {.text = std::u16string(separator ? u"" : text.view()), .command = command, .separator = separator});
}

void ZT_Menu::InsertSeperator(int16_t afterItem) { InsertItem_Unicode("-", 0, afterItem); }

void ZT_Menu::InsertItemSorted(const CXString& text, int32_t command, tStringComparisonMode mode) {
  // Counts the items that sort before the text, which is also the position to insert after. The
  // menu must already be sorted, since the search stops at the first item that is not smaller:
  // between "A" and "C", "B" stops at 1. A text equal to an existing one goes in front of it.
  int16_t after = 0;
  while (after < GetNumberItems() && CXString(menu_->items[after].text).compareTo(text, mode) < 0) ++after;
  InsertItem_Unicode(text, command, after);
}

void ZT_Menu::InsertSubmenu(const ZT_Menu& submenu, int32_t command, int16_t afterItem) {
  if (!menu_) return;
  // The title is taken as it is now, but the platform menu is shared, so items added to `submenu`
  // later appear here too.
  menu_->insert(afterItem, {.text = submenu.GetMenuTitle().release(), .command = command, .submenu = submenu.menu_});
}

void ZT_Menu::RemoveItem(int16_t item) {
  if (menu_) menu_->remove(item - 1);
}

void ZT_Menu::RemoveAllItems() {
  if (menu_) menu_->items.clear();
}

// ---- Texts

void ZT_Menu::GetItemTextIdx_Unicode(uint16_t item, CXString* text) const {
  if (text) *text = ItemAt(item) ? CXString(ItemAt(item)->text) : CXString();
}

void ZT_Menu::GetItemText(uint16_t item, char* buffer, uint16_t size) const {
  CXString text;
  GetItemTextIdx_Unicode(item, &text);
  if (buffer) text.getChars(buffer, size);
}

void ZT_Menu::GetItemText(int32_t command, std::string& text) {
  CXString unicode;
  GetItemText_Unicode(command, unicode);
  text = unicode.toUtf8();
}

void ZT_Menu::GetItemText_Unicode(int32_t command, CXString& text) {
  GetItemTextIdx_Unicode(GetItemFromCommand(command), &text);
}

void ZT_Menu::SetItemText(int16_t item, const std::string& text) {
  // Replaces the whole text, including anything after a tab, which SetItemTextIdx_Unicode keeps.
  if (gui::MenuItem* entry = ItemAt(item)) entry->text = text::fromUtf8(text);
}

void ZT_Menu::SetItemText(int32_t command, const std::string& text) { SetItemText(GetItemFromCommand(command), text); }

void ZT_Menu::SetItemTextIdx_Unicode(int16_t item, const CXString& text) {
  gui::MenuItem* entry = ItemAt(item);
  if (!entry) return;
  const size_t tab = entry->text.find(u'\t');
  // Only the part before the tab changes: "Open\tCtrl+O" set to "Close" becomes "Close\tCtrl+O".
  // Without a tab, or with one at the very start, the whole text is replaced.
  entry->text.replace(0, tab == 0 ? std::u16string::npos : tab, text.view());
}

void ZT_Menu::SetItemText_Unicode(int32_t command, const CXString& text) {
  SetItemTextIdx_Unicode(GetItemFromCommand(command), text);
}

// ---- Marks, commands and icons

void ZT_Menu::SetItemMark(int16_t item, int16_t, bool on) {
  // The kind of mark is ignored; an item is either checked or not.
  if (gui::MenuItem* entry = ItemAt(item)) entry->checked = on;
}

void ZT_Menu::SetItemMark(int32_t command, int16_t mark, bool on) {
  SetItemMark(GetItemFromCommand(command), mark, on);
}

void ZT_Menu::SetItemCommand(int32_t command, int16_t item) {
  if (gui::MenuItem* entry = ItemAt(item)) entry->command = command;
}

void ZT_Menu::SetMenuItemIcon(int16_t item, ZT_Icon* icon) {
  if (icon) icons_.emplace_back(icon);
  if (gui::MenuItem* entry = ItemAt(item)) {
    entry->icon = icon ? std::make_shared<gui::Image>(icon->GetIconData()) : nullptr;
  }
}

void ZT_Menu::SetMenuItemIcon(int32_t command, ZT_Icon* icon) { SetMenuItemIcon(GetItemFromCommand(command), icon); }

// ---- Pop-ups

void ZT_Menu::DoContextPopup(ZT_Window* window, const ZT_Point& where) {
  if (!menu_ || !window || !window->GetPlatformWindow()) return;
  const ScopedValue noShortcuts(gCreateAcceleratorsWhileLoading, false);
  // The window may be destroyed while the menu is open, so only a weak pointer to it is kept for
  // use afterwards.
  const std::weak_ptr<gui::Widget> listener = window->GetPlatformWindow()->weak();
  // A copy of the pointer, since this menu may be rebuilt or deleted while it is open.
  if (const auto command = std::shared_ptr(menu_)->popUp(where, window->GetPlatformWindow())) {
    gui::postCommand(listener, *command);
  }
}

int16_t ZT_Menu::DoPopup(ZT_Window*, const ZT_Point& where) {
  if (!menu_) return 0;
  framework::connectMainLoop();
  // A second object on the same platform menu, so that the lookup after popUp does not touch this
  // one, which may be deleted meanwhile. The answer is the position of the first item with the
  // chosen command, or 0 when nothing was chosen.
  const ZT_Menu shown(number_, title_, menu_);
  const std::optional<int32_t> command = shown.menu_->popUp(where, nullptr);
  return command ? shown.GetItemFromCommand(*command) : 0;
}

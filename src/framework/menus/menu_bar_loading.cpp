// Builds the menu bar from a registered resource or from a description in code.
#include <span>

#include "framework/app/environment.h"
#include "framework/app/startup.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_resources.h"
#include "framework/windows/menu_bar_window.h"

namespace {

constexpr int16_t kApplicationMenu = 128;  // Its items get no accelerators.

/// The character of a key field, or 0 for none.
char16_t keyOf(const char16_t* field) { return field && *field != u'-' ? *field : u'\0'; }

// A key of 0, which keyOf gives for "-", matches no character, so the text comes back unchanged.
std::u16string withAccessKey(std::u16string_view text, char16_t key) {
  std::u16string marked;
  for (const char16_t character : text) {
    if (character == key) marked += u'&';
    marked += character;
  }
  return marked;
}

// A separator becomes an empty description, which MakePlatformMenu recognises by its empty text.
// Otherwise "Save" with key "S" and shortcut "S" becomes "&Save", a tab and "Ctrl-S".
ZT_S_MenuItemResource describeItem(const ZT_ProcMenuItem& item) {
  if (item.text[0] == u'-') return {};
  std::u16string text = withAccessKey(item.text, keyOf(item.key));
  if (keyOf(item.shortcut)) text.append(u"\tCtrl-").push_back(keyOf(item.shortcut));
  return {text, item.command};
}

}  // namespace

void ZT_MenuBar::LoadMenuBar(int32_t resourceNumber) {
  if (loaded_) return;
  LoadWinMenuBar(resourceNumber);
  // Set even when no resource has the number, so a later call with another number does nothing.
  loaded_ = true;
}

void ZT_MenuBar::LoadWinMenuBar(int32_t resourceNumber) {
  if (!ZT_Startup::IsValid()) return;
  // Built before the window exists: the refreshes on the way have no new window to draw on, and
  // SetOwnerWindow then shows the finished bar at once.
  if (const ZT_S_MenuBarResource* resource = ZT_MenuResources::FindMenuBar(resourceNumber)) Build(*resource);
  if (ZT_Environment::GetMenuBarStyle() != kMenuBarStyle_OwnWindow) return;
  menuBarWindow_ = std::make_unique<ZT_MenuBarWindow_Win>(ZT_Environment::GetAppName());
  SetOwnerWindow(menuBarWindow_->GetPlatformWindow());
}

void ZT_MenuBar::AddMenuBar(const ZT_ProcMenu* menus, int16_t count) {
  // A negative count has to stop here, because std::span would take it as a huge size.
  if (!ZT_Startup::IsValid() || count < 0) return;
  ZT_S_MenuBarResource bar;
  for (const ZT_ProcMenu& menu : std::span(menus, count)) {
    bar.menuNumbers.push_back(menu.menuNumber);
    bar.menus.push_back({withAccessKey(menu.title, keyOf(menu.accessKey))});
    for (const ZT_ProcMenuItem& item : std::span(menu.items, menu.itemCount)) {
      bar.menus.back().items.push_back(describeItem(item));
      if (menu.menuNumber == kApplicationMenu || !keyOf(item.key)) continue;
      // The accelerator comes from `key`; `shortcut` only supplies the text on show. Upper case
      // makes "s" and "S" give the same entry.
      CXString key(keyOf(item.key));
      key.toUpper();
      bar.accelerators.push_back({gui::kControl, key[0], item.command});
    }
  }
  Build(bar);
}

void ZT_MenuBar::Build(const ZT_S_MenuBarResource& resource) {
  gMenuBarH = std::make_shared<gui::Menu>();
  int16_t number = 0;
  for (size_t position = 0; position < resource.menus.size(); ++position) {
    // When there are fewer numbers than menus, the rest carry the last number: with 128 and 129
    // for three menus, the third is 129 too, and a lookup by number finds the second.
    if (position < resource.menuNumbers.size()) number = resource.menuNumbers[position];
    const auto& [title, items] = resource.menus[position];
    auto* menu = new ZT_Menu(number, title, ZT_MenuResources::MakePlatformMenu(items));
    AppendNewMenu(menu, true);
    // Comes after AppendNewMenu, whose list reference keeps `menu` alive here. The platform menu
    // is shared with the title, so the expanded items show in the bar.
    menu->ExpandHierarchicalItems();
  }
  // Replaces the whole table; shortcuts set earlier are not merged in.
  accelerators_ = resource.accelerators;
}

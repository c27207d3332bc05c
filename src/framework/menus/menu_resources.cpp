/*
 * Keeps menu descriptions by number and makes platform menus from them.
 */
#include "framework/menus/menu_resources.h"

#include <map>

#include "framework/commander/commands.h"
#include "platform/gui/menu.h"

namespace {

// A static inside a function is built on first use, so menus can be registered even while other
// globals are being initialised. The window menu is there from the start, and AddMenu with its
// number replaces it.
std::map<int16_t, ZT_MenuResource>& menus() {
  static std::map<int16_t, ZT_MenuResource> registered{{ZT_MenuResources::kWindowMenu,
                                                        {{u"&Stack\tShift+F5", kCmd_StackWindows},
                                                         {u"Tile &Horizontally", kCmd_TileHorizontally},
                                                         {u"Tile &Vertically", kCmd_TileVertically},
                                                         {u"Close &All", kCmd_CloseAllWindows}}}};
  return registered;
}

std::map<int32_t, ZT_S_MenuBarResource>& menuBars() {
  static std::map<int32_t, ZT_S_MenuBarResource> registered;
  return registered;
}

// The pointer leads into the map and survives later registrations, since std::map does not move
// its entries. Registering the same number again changes what it points to.
template <class Map>
const typename Map::mapped_type* find(const Map& map, typename Map::key_type number) {
  const auto found = map.find(number);
  return found == map.end() ? nullptr : &found->second;
}

}  // namespace

void ZT_MenuResources::AddMenu(int16_t number, ZT_MenuResource menu) { menus()[number] = std::move(menu); }

void ZT_MenuResources::AddMenuBar(int32_t number, ZT_S_MenuBarResource bar) { menuBars()[number] = std::move(bar); }

const ZT_MenuResource* ZT_MenuResources::FindMenu(int16_t number) { return find(menus(), number); }

const ZT_S_MenuBarResource* ZT_MenuResources::FindMenuBar(int32_t number) { return find(menuBars(), number); }

// Each call makes a new menu, so changes to it leave the description as it was. An empty text
// makes a separator, and its command is then ignored in favour of kCmd_None.
std::shared_ptr<gui::Menu> ZT_MenuResources::MakePlatformMenu(const ZT_MenuResource& resource) {
  auto menu = std::make_shared<gui::Menu>();
  for (const auto& [text, command] : resource) {
    menu->items.push_back({.text = text, .command = text.empty() ? kCmd_None : command, .separator = text.empty()});
  }
  return menu;
}

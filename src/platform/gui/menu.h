// A menu or a menu bar as plain data. Changing it costs nothing: widgets are made from it each time that it opens.
// Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/gui/types.h"

namespace gui {

class Image;
class Menu;
class Widget;

struct MenuItem {
  /// "&" marks the access key, and what follows a tab is shown as the shortcut.
  std::u16string text;
  int32_t command = 0;
  bool separator = false;
  bool enabled = true;
  bool checked = false;
  std::shared_ptr<Menu> submenu;
  std::shared_ptr<const Image> icon;
};

/// Always held by a shared_ptr.
class Menu : public std::enable_shared_from_this<Menu> {
 public:
  /// Inserts at a 0-based position; one outside the menu appends.
  void insert(int32_t position, MenuItem item);
  void remove(int32_t position);
  /// Null outside the menu.
  MenuItem* at(int32_t position);

  /// Opens at a point of the screen and waits for the chosen command. `listener`, if any, is sent the menu messages
  /// from kEnterMenuLoop to kExitMenuLoop, but not the command.
  std::optional<int32_t> popUp(Point where, Widget* listener);

  std::vector<MenuItem> items;
};

/// Sends kCommand from the event loop, when the menu has left the screen.
void postCommand(std::weak_ptr<Widget> listener, int32_t command);

/// The kMenuSelect value of an item that opens a submenu.
inline constexpr int32_t kSubmenuCommand = -1;

}  // namespace gui

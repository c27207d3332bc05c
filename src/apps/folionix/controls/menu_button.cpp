/*
 * Builds menu items and shows them below a button, translating between the commands of the menu
 * and the indexes of the caller's list.
 */
#include "apps/folionix/controls/menu_button.h"

namespace {

constexpr char16_t kMenuArrow[] = u" \u25BE";

}  // namespace

CXString literalMenuText(CXString name) {
  // A doubled "&" shows as one, so "R&D" becomes "R&&D" and no letter is underlined.
  name.replaceAllSubstrings("&", "&&");
  return name;
}

gui::MenuItem menuItem(const CXString& text, bool enabled) {
  gui::MenuItem item;
  item.text = text.view();
  item.enabled = enabled;
  return item;
}

gui::MenuItem menuSeparator() {
  gui::MenuItem item;
  item.separator = true;
  return item;
}

CMenuButton::CMenuButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title)
    : ZT_PushButton(superview, info, title + kMenuArrow) {}

std::optional<int32_t> CMenuButton::Choose(std::vector<gui::MenuItem> items) {
  const auto menu = std::make_shared<gui::Menu>();
  menu->items = std::move(items);
  // Commands count from 1, so the second item has command 2 and is answered as index 1. Separators
  // take a number too.
  for (int32_t command = 0; gui::MenuItem & item : menu->items) item.command = ++command;
  ZT_Point below(0, Height());
  PortToGlobal(below);
  // The window may close while the menu is open, and then no choice is answered.
  const auto alive = GetPlatformWindow()->weak();
  const auto command = menu->popUp(below, nullptr);
  return command && !alive.expired() ? std::optional(*command - 1) : std::nullopt;
}

// The context menus that extensions hold. The program makes a menu anew whenever it opens, so each gets what extensions
// have added to theirs, and loses what they have removed. Main thread only.
#pragma once

#include <functional>
#include <vector>

#include "apps/folionix/shell/java_host.h"
#include "ui/menus/menu.h"

class HeldContextMenus {
 public:
  /// That of the place, which `make` makes at first; null when it fails.
  CUI_MenuPtr get(const ContextMenuPlace& place, const std::function<CUI_MenuPtr()>& make);
  /// For the menu that is about to open there.
  void apply(const ContextMenuPlace& place, CUI_Menu& menu) const;
  /// The item of an extension that the user has chosen; null for none.
  CUI_MenuItem* findItem(int32_t command) const;

 private:
  struct Held {
    ContextMenuPlace place;
    CUI_MenuPtr menu;
    std::vector<CUI_MenuItemPtr> own;  ///< The program's items.
  };

  std::vector<Held> menus_;
};

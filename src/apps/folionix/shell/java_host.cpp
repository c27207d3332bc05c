/*
 * Holds the installed host and passes on to it when a context menu comes and goes.
 */
#include "apps/folionix/shell/java_host.h"

#include "ui/menus/menu.h"

namespace {

JavaHost* gInstalled = nullptr;

}  // namespace

JavaHost& JavaHost::current() {
  // Stands in while none is installed, so callers need no test for null.
  static JavaHost withoutExtensions;
  return gInstalled ? *gInstalled : withoutExtensions;
}

void JavaHost::install(JavaHost* host) { gInstalled = host; }

ExtendedContextMenu::ExtendedContextMenu(CUI_Menu& menu, const ContextMenuPlace& place) : menu_(&menu), place_(place) {
  JavaHost::current().FireContextMenuCreated(menu, place);
}

ExtendedContextMenu::~ExtendedContextMenu() { JavaHost::current().FireContextMenuDeleted(*menu_, place_); }

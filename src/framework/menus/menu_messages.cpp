/*
 * Turns the platform's menu messages into framework actions: it tracks the menu loop, has the
 * commanders update the items before a menu shows, and reports the highlighted command.
 */
#include "framework/menus/menu_messages.h"

#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "framework/commander/commander.h"
#include "framework/menus/menu_bar.h"

namespace framework {

bool handleMenuMessage(const gui::Message& message, MenuUpdates updates) {
  switch (message.code) {
    case gui::MessageCode::kEnterMenuLoop:
    case gui::MessageCode::kExitMenuLoop:
      setMenuLoopActive(message.code == gui::MessageCode::kEnterMenuLoop);
      return true;
    case gui::MessageCode::kMenuPopup:
      // The bar's update is left to kInitMenu; with kForEachMenu each pop-up falls through and
      // updates again.
      if (updates == MenuUpdates::kOnceForTheBar) return true;
      [[fallthrough]];
    case gui::MessageCode::kInitMenu: {
      // True only during the update; the scope's end restores the old value.
      const ScopedValue opened(ZT_M_Commander::gAnyMenuOpened, true);
      if (ZT_M_Commander::GetCurrentTarget()) ZT_M_Commander::UpdateMenus();
      return true;
    }
    case gui::MessageCode::kMenuSelect:
      if (const auto callback = ZT_MenuBar::Instance()->GetMenuSelectionTrackingCallback()) callback(message.value);
      return true;
    default:
      return false;
  }
}

}  // namespace framework

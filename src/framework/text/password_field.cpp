/*
 * Answers the cut and copy commands with a beep and shows them as disabled in menus, while the
 * other commands go to the base class.
 */
#include "framework/text/password_field.h"

#include "framework/core/utilities.h"
#include "framework/menus/menu_enabler.h"

void ZT_TextField_Password::OnCutCommand() { ZT_Beep(); }
void ZT_TextField_Password::OnCopyCommand() { ZT_Beep(); }

int16_t ZT_TextField_Password::DoMenuCommandExternal(int32_t command) {
  if (command != kCmd_Cut && command != kCmd_Copy) return ZT_TextField_SingleLine::DoMenuCommandExternal(command);
  command == kCmd_Cut ? OnCutCommand() : OnCopyCommand();
  return kCommandHandled;
}

bool ZT_TextField_Password::UpdateMenuStatusExternal(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command != kCmd_Cut && command != kCmd_Copy)
    return ZT_TextField_SingleLine::UpdateMenuStatusExternal(command, enabler);
  // Without an enabler the command is still reported as known, only no menu item is changed.
  if (enabler) enabler->DisableMenuCommand(command);
  return true;
}

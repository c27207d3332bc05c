// How the commander chain decides which menu items are enabled.
#include "base/util/scope_guard.h"
#include "framework/app/application.h"
#include "framework/commander/commander.h"
#include "framework/commander/focus_text_item.h"
#include "framework/menus/menu_bar.h"

namespace {

void setBarCommandEnabled(int32_t command, bool enable) {
  if (enable) {
    ZT_MenuBar::Instance()->EnableMenuCommand(command);
  } else {
    ZT_MenuBar::Instance()->DisableMenuCommand(command);
  }
}

// Answers false when no field has the focus, so the caller goes on to the commander chain.
bool focusTextItemSetsStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  return gFocusTextItem && gFocusTextItem->UpdateMenuStatusExternal(command, enabler);
}

}  // namespace

bool ZT_M_Commander::gIgnoreUpdateMenus = false;
bool ZT_M_Commander::gUpdateMenusLoopActive = false;
bool ZT_M_Commander::gUpdateMenusOptimized = false;
bool ZT_M_Commander::gAnyMenuOpened = false;
bool ZT_M_Commander::gAdministrationMenuOpened = false;

void ZT_M_Commander::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  // An attachment that answers false has settled the status, and so has a focused field that
  // answers true. Only otherwise is the super-commander asked.
  if (!DoEventAttachments(kEvent_MenuStatus, command, enabler) || focusTextItemSetsStatus(command, enabler)) return;
  if (ZT_M_Commander* superCommander = GetSafeSuperCommander()) superCommander->UpdateMenuStatus(command, enabler);
}

bool ZT_M_Commander::GetItemStatus(int32_t, int32_t*, int32_t*) { return false; }

void ZT_M_Commander::UpdateMenus() {
  if (gIgnoreUpdateMenus) return;
  ZT_MenuBar* bar = ZT_MenuBar::Instance();
  ZT_Application* application = ZT_Application::Instance();
  // Without a target nobody could enable anything, so the items keep their status and the bar is
  // merely redrawn.
  if (gCurrentTarget) {
    if (application) application->UpdateMenusClear();
    {
      const ScopedValue walking(gUpdateMenusLoopActive, true);
      // Menus and their items are numbered from 1, hence the inclusive upper bound.
      for (int16_t index = 1; index <= bar->GetNumberMenus(); ++index) UpdateMenu(bar->GetZTMenuAt(index));
    }
    if (application) application->UpdateMenusClear();
  }
  bar->Refresh();
  if (application && !application->IsQuitting()) application->UpdateToolbarStatus();
}

void ZT_M_Commander::UpdateMenu(ZT_Menu* menu) {
  if (!gCurrentTarget || !menu) return;
  // Everything starts disabled, so an item ends up enabled only if somebody enables it during this
  // pass.
  menu->DisableAllCommands();
  // The target is tested on each round because an attachment or a commander may remove it while it
  // answers, and UpdateCommand uses it unchecked.
  for (int16_t item = 1; item <= menu->GetNumberItems() && gCurrentTarget; ++item) {
    const int32_t command = menu->GetCommand(item);
    // Nobody could enable a submenu that has no command of its own; its items speak for themselves.
    if (menu->IsSubmenu(item) && (command == kCmd_None || command == gui::kSubmenuCommand)) menu->EnableMenuItem(item);
    if (command != kCmd_None) UpdateCommand(command, menu);
  }
}

void ZT_M_Commander::UpdateCommand(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!gCurrentTarget->DoEventAttachments(kEvent_MenuStatus, command, enabler)) return;
  const ZT_Application* application = ZT_Application::Instance();
  // A blocking dialog locks each command that gets here. A disabled menu bar spares the edit
  // commands: kCmd_Paste (13) is still offered to the focused field and the target, while
  // kCmd_Open (2) is disabled.
  const bool locked = application && (application->GetModalJavaDialogState() == kJavaDialog_Blocking ||
                                      (application->MenuBarIsDisabled() && !commandIsCutCopyPaste(command)));
  if (locked) {
    enabler->DisableMenuCommand(command);
  } else if (!focusTextItemSetsStatus(command, enabler)) {
    gCurrentTarget->UpdateMenuStatus(command, enabler);
  }
}

void ZT_M_Commander::UpdateQuitMenuStatus(bool enable) { setBarCommandEnabled(kCmd_Quit, enable); }

void ZT_M_Commander::UpdatePreferencesMenuStatus(bool enable) { setBarCommandEnabled(kCmd_Preferences, enable); }

void ZT_M_Commander::enableCutCopyPasteCommands() {
  // Covers 10 to 15, thus also undo, clear and select all. Redo has 16 and is left out.
  for (int32_t command = kCmd_Undo; command <= kCmd_SelectAll; ++command) setBarCommandEnabled(command, true);
}

// The range is wider than the name: it runs from kCmd_Undo (10) to kCmd_SelectAll (15). The
// numbers in commands.h must stay contiguous for this test and for the loop above.
bool ZT_M_Commander::commandIsCutCopyPaste(int32_t command) {
  return command >= kCmd_Undo && command <= kCmd_SelectAll;
}

// Callers keep the returned value to restore it, which lets suspensions nest.
bool ZT_M_Commander::SetIgnoreUpdateMenus(bool ignore) { return std::exchange(gIgnoreUpdateMenus, ignore); }

ZT_M_Commander_IgnoreUpdateMenus::ZT_M_Commander_IgnoreUpdateMenus(bool updateWhenDone)
    : wasIgnoring_(ZT_M_Commander::SetIgnoreUpdateMenus(true)), updateWhenDone_(updateWhenDone) {}

ZT_M_Commander_IgnoreUpdateMenus::~ZT_M_Commander_IgnoreUpdateMenus() {
  // Puts back the earlier setting instead of false, so the end of an inner object leaves an outer
  // suspension in force. It comes before the update because ZT_M_Commander::UpdateMenus returns at
  // once while the flag is set.
  ZT_M_Commander::SetIgnoreUpdateMenus(wasIgnoring_);
  if (updateWhenDone_) ZT_M_EventDispatcher::UpdateMenus();
}

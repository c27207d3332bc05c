// Asks a commander and those above it about one command, as a menu would. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/menus/menu_enabler.h"

class CommandState final : public ZT_M_MenuEnabler {
 public:
  explicit CommandState(int32_t command, ZT_M_Commander* commander = ZT_M_Commander::GetSafeCurrentTarget()) {
    if (commander) commander->UpdateMenuStatus(command, this);
  }

  void EnableMenuCommand(int32_t) override { enabled = true; }
  void DisableMenuCommand(int32_t) override { enabled = false; }
  void SetItemMark(int32_t, int16_t, bool on) override { marked = on; }
  void GetItemText(int32_t, std::string&) override {}
  void SetItemText(int32_t, const std::string&) override {}
  void SetItemText_Unicode(int32_t, const CXString&) override {}

  bool enabled = false;
  bool marked = false;
};

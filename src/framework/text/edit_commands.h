// The commands of the Edit menu, as the actions of an editor.
#pragma once

#include "framework/commander/commands.h"
#include "platform/gui/text_widget.h"

// Both lookups below search this one table, in opposite directions. Each command and each action
// stands in it once, so the two undo each other.
inline constexpr std::pair<int32_t, gui::EditAction> kZT_EditCommands[] = {
    {kCmd_Undo, gui::EditAction::kUndo},
    {kCmd_Redo, gui::EditAction::kRedo},
    {kCmd_Cut, gui::EditAction::kCut},
    {kCmd_Copy, gui::EditAction::kCopy},
    {kCmd_Paste, gui::EditAction::kPaste},
    {kCmd_Clear, gui::EditAction::kDelete},
    {kCmd_SelectAll, gui::EditAction::kSelectAll}};

// Any command outside the table gives nullopt.
constexpr std::optional<gui::EditAction> ZT_EditActionOf(int32_t command) {
  for (const auto& [candidate, action] : kZT_EditCommands) {
    if (candidate == command) return action;
  }
  return std::nullopt;
}

// An empty optional equals none of the actions, so it ends at kCmd_None as well.
constexpr int32_t ZT_EditCommandOf(std::optional<gui::EditAction> action) {
  for (const auto& [command, candidate] : kZT_EditCommands) {
    if (candidate == action) return command;
  }
  return kCmd_None;
}

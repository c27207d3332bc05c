#include "framework/undo/undo_manager.h"

#include <algorithm>

#include "framework/commander/commands.h"
#include "framework/menus/menu_bar.h"

namespace {

using Commands = std::deque<ZT_UndoableCommand*>;

void discard(ZT_UndoableCommand* command) {
  command->Finish(command);
  delete command;
}

ZT_UndoableCommand* takeLast(Commands& commands) {
  ZT_UndoableCommand* command = commands.back();
  commands.pop_back();
  return command;
}

void runAndMove(Commands& from, Commands& to, bool (ZT_UndoableCommand::*run)()) {
  if (from.empty()) return;
  ZT_UndoableCommand* command = takeLast(from);
  try {
    (command->*run)();
    to.push_back(command);
  } catch (...) {
    discard(command);
  }
}

void showItem(ZT_M_MenuEnabler& enabler, int32_t command, bool possible, const std::string& text) {
  enabler.SetItemText(command, text);
  if (possible) {
    ZT_MenuBar::Instance()->EnableMenuCommand(command);
  } else {
    ZT_MenuBar::Instance()->DisableMenuCommand(command);
  }
}

}  // namespace

ZT_UndoManager::~ZT_UndoManager() { ClearHistory(); }

bool ZT_UndoManager::DoEventAttachmentSelf(int32_t code, intptr_t parameter, ZT_M_MenuEnabler*) {
  if (code != kEvent_PostCommand) return true;
  auto* command = reinterpret_cast<ZT_Command*>(parameter);
  auto* undoable = dynamic_cast<ZT_UndoableCommand*>(command);
  // The commander runs a command that cannot be undone itself.
  if (command && !undoable) return true;
  HandlePostCommand(undoable);
  return false;
}

void ZT_UndoManager::HandlePostCommand(ZT_UndoableCommand* command) {
  if (!command || HasUndoCommand(command)) return;
  std::erase(redoList_, command);
  ClearRedoHistory();
  redoList_.push_back(command);
  DoRedo();
}

void ZT_UndoManager::DoUndo() { runAndMove(undoList_, redoList_, &ZT_UndoableCommand::Undo); }

void ZT_UndoManager::DoRedo() {
  runAndMove(redoList_, undoList_, &ZT_UndoableCommand::Execute);
  TrimUndoHistory();
}

void ZT_UndoManager::TrimUndoHistory() {
  while (maxCommands_ >= 0 && std::ssize(undoList_) > maxCommands_) {
    ZT_UndoableCommand* oldest = undoList_.front();
    undoList_.pop_front();
    discard(oldest);
  }
}

void ZT_UndoManager::DoMenuCommand(int32_t command) {
  if (command == kCmd_Undo) DoUndo();
  if (command == kCmd_Redo) DoRedo();
}

void ZT_UndoManager::UpdateMenuStatus(int32_t menuID, ZT_M_MenuEnabler* enabler) {
  if (!enabler) enabler = ZT_MenuBar::Instance()->GetZTMenu(static_cast<int16_t>(menuID));
  if (!enabler) return;
  showItem(*enabler, kCmd_Undo, CanUndo(), CanUndo() ? undoText_ + GetUndoCommandText() : cantUndoText_);
  showItem(*enabler, kCmd_Redo, CanRedo(), CanRedo() ? redoText_ + GetRedoCommandText() : cantRedoText_);
}

void ZT_UndoManager::ClearHistory() {
  ClearRedoHistory();
  ClearUndoHistory();
}

void ZT_UndoManager::ClearUndoHistory() {
  while (!undoList_.empty()) discard(takeLast(undoList_));
}

void ZT_UndoManager::ClearRedoHistory() {
  while (!redoList_.empty()) discard(takeLast(redoList_));
}

void ZT_UndoManager::ClearCommand(ZT_UndoableCommand* command, bool fromUndo, bool fromRedo) {
  if (fromUndo) std::erase(undoList_, command);
  if (fromRedo) std::erase(redoList_, command);
}

bool ZT_UndoManager::HasUndoCommand(const ZT_UndoableCommand* command) const {
  return std::ranges::count(undoList_, command) != 0;
}

bool ZT_UndoManager::HasRedoCommand(const ZT_UndoableCommand* command) const {
  return std::ranges::count(redoList_, command) != 0;
}

std::string ZT_UndoManager::GetUndoCommandText() const { return undoList_.empty() ? "" : undoList_.back()->GetName(); }

std::string ZT_UndoManager::GetRedoCommandText() const { return redoList_.empty() ? "" : redoList_.back()->GetName(); }

// Attached to a commander, runs the undoable commands posted to it and keeps them for Undo and Redo. It owns the
// commands in its lists and is owned by the commander. Main thread only.
#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "framework/events/attachment.h"
#include "framework/undo/command.h"

class ZT_UndoManager : public ZT_EventHandlerAttachment {
 public:
  ZT_UndoManager() : ZT_EventHandlerAttachment(kEvent_Any, true) {}
  ZT_UndoManager(const ZT_UndoManager&) = delete;
  ZT_UndoManager& operator=(const ZT_UndoManager&) = delete;
  ~ZT_UndoManager() override;

  bool DoEventAttachmentSelf(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler) override;

  /// Takes the command over, runs it and forgets what had been undone.
  virtual void HandlePostCommand(ZT_UndoableCommand* command);
  /// Labels and enables the Undo and Redo items; without an enabler, those of the menu bar's menu `menuID`.
  virtual void UpdateMenuStatus(int32_t menuID, ZT_M_MenuEnabler* enabler);
  virtual bool CanUndo() const { return !undoList_.empty(); }
  virtual bool CanRedo() const { return !redoList_.empty(); }
  /// A command that throws is finished and deleted.
  virtual void DoUndo();
  virtual void DoRedo();

  void DoMenuCommand(int32_t command);
  void HandleUndoCommand() { DoUndo(); }
  void HandleRedoCommand() { DoRedo(); }

  void ClearHistory();
  void ClearUndoHistory();
  void ClearRedoHistory();
  /// Hands the command back to the caller, unfinished.
  void ClearCommand(ZT_UndoableCommand* command, bool fromUndo, bool fromRedo);
  bool HasUndoCommand(const ZT_UndoableCommand* command) const;
  bool HasRedoCommand(const ZT_UndoableCommand* command) const;
  /// A negative maximum keeps every command.
  void SetMaxNumberCommands(int16_t maximum) { maxCommands_ = maximum; }

  /// The name of the command that would be undone or redone.
  std::string GetUndoCommandText() const;
  std::string GetRedoCommandText() const;

  virtual void SetUndoCommandText(const std::string& text) { undoText_ = text; }
  virtual void SetRedoCommandText(const std::string& text) { redoText_ = text; }
  virtual void SetCantUndoCommandText(const std::string& text) { cantUndoText_ = text; }
  virtual void SetCantRedoCommandText(const std::string& text) { cantRedoText_ = text; }
  void SetUndoAcceleratorText(const std::string& text) { undoAcceleratorText_ = text; }
  void SetRedoAcceleratorText(const std::string& text) { redoAcceleratorText_ = text; }
  const std::string& GetUndoText() const { return undoText_; }
  const std::string& GetRedoText() const { return redoText_; }
  const std::string& GetCantUndoCommandText() const { return cantUndoText_; }
  const std::string& GetCantRedoCommandText() const { return cantRedoText_; }

 protected:
  using CommandList = std::deque<ZT_UndoableCommand*>;
  CommandList& GetUndoCommandsList() { return undoList_; }
  CommandList& GetRedoCommandsList() { return redoList_; }

 private:
  static constexpr int16_t kDefaultMaxCommands = 16;

  void TrimUndoHistory();

  int16_t maxCommands_ = kDefaultMaxCommands;
  CommandList undoList_;
  CommandList redoList_;
  std::string undoText_ = "&Undo ";
  std::string redoText_ = "&Redo ";
  std::string cantUndoText_ = "&Undo";
  std::string cantRedoText_ = "&Redo";
  std::string undoAcceleratorText_;
  std::string redoAcceleratorText_;
};

// Actions that a commander posts with ZT_M_Commander::PostCommand. Main thread only.
#pragma once

#include <string>
#include <utility>

class ZT_Command {
 public:
  virtual ~ZT_Command() = default;
  virtual bool Execute() { return false; }
};

/// A command that an undo manager keeps. Subclasses fill in DoSelf, UndoSelf and FinishSelf.
class ZT_UndoableCommand : public ZT_Command {
 public:
  explicit ZT_UndoableCommand(std::string name) : name_(std::move(name)) {}

  bool Execute() override { return DoSelf(); }
  virtual bool Undo() { return UndoSelf(); }
  /// Called with the command itself just before the manager deletes it.
  virtual void Finish(ZT_UndoableCommand* command) { FinishSelf(command); }
  virtual bool IsDone() const { return done_; }
  virtual bool IsRedoable() const { return undoable_; }
  virtual bool IsUndoable() const { return undoable_; }

  /// What the Undo and Redo menu items call it.
  std::string GetName() const { return name_; }

 protected:
  virtual bool UndoSelf() { return false; }
  virtual bool DoSelf() { return false; }
  virtual void FinishSelf(ZT_UndoableCommand*) {}

  std::string name_;
  bool done_ = false;
  bool undoable_ = true;
};

// The edits of a text field as undoable commands. Each is posted to its field, whose undo manager owns it from then on.
// Main thread only.
#pragma once

#include "base/text/cxstring.h"
#include "framework/undo/command.h"
#include "platform/gui/text_widget.h"

class ZT_TextField_SingleLine;

/// Replaces one stretch of the text, at first the selection, by another.
class ZT_TextFieldCommand : public ZT_UndoableCommand {
 public:
  ZT_TextFieldCommand(ZT_TextField_SingleLine* field, std::string name);

  /// These two change the text only while the field has the focus.
  bool Execute() override;
  bool Undo() override;

 protected:
  bool DoSelf() override;
  bool UndoSelf() override;
  /// Covers the field's selection from now on.
  void Restart();
  int32_t NewTextEnd() const { return start_ + static_cast<int32_t>(newText_.length()); }

  ZT_TextField_SingleLine& field_;
  gui::TextRange selection_;  ///< What Undo selects.
  int32_t start_ = 0;
  CXString savedText_;
  CXString newText_;
};

/// A run of keystrokes, each at the place where the one before left the caret.
class ZT_TextFieldCommand_InputChar : public ZT_TextFieldCommand {
 public:
  using ZT_TextFieldCommand::ZT_TextFieldCommand;

  /// Types the character or Backspace. After the caret has moved, the command covers only what follows.
  void AddKeystroke(uint16_t code);
  bool EndsAtCaret() const;

 protected:
  bool DoSelf() override { return !hasTyped_ || ZT_TextFieldCommand::DoSelf(); }
  void FinishSelf(ZT_UndoableCommand* command) override;

 private:
  bool hasTyped_ = false;
};

class ZT_TextFieldCommand_Clear : public ZT_TextFieldCommand {
 public:
  using ZT_TextFieldCommand::ZT_TextFieldCommand;
};

class ZT_TextFieldCommand_Cut : public ZT_TextFieldCommand {
 public:
  using ZT_TextFieldCommand::ZT_TextFieldCommand;

 protected:
  /// Throws ZT_MemoryException without a selection, so that the command is not kept.
  bool DoSelf() override;
};

class ZT_TextFieldCommand_Copy : public ZT_TextFieldCommand {
 public:
  using ZT_TextFieldCommand::ZT_TextFieldCommand;

 protected:
  bool DoSelf() override;
  bool UndoSelf() override { return true; }
};

class ZT_TextFieldCommand_Paste : public ZT_TextFieldCommand {
 public:
  /// Takes the clipboard's text now, so that Redo pastes the same again.
  ZT_TextFieldCommand_Paste(ZT_TextField_SingleLine* field, std::string name);
};

#include "framework/text/text_field_commands.h"

#include "framework/core/exceptions.h"
#include "framework/text/text_field.h"

ZT_TextFieldCommand::ZT_TextFieldCommand(ZT_TextField_SingleLine* field, std::string name)
    : ZT_UndoableCommand(std::move(name)), field_(*field) {
  Restart();
}

void ZT_TextFieldCommand::Restart() {
  selection_ = field_.GetSelection();
  start_ = selection_.start;
  savedText_ = field_.GetTextAsString_Unicode().substring(start_, selection_.length());
  newText_.clear();
}

bool ZT_TextFieldCommand::Execute() { return !std::exchange(done_, true) && field_.HasFocus() && DoSelf(); }
bool ZT_TextFieldCommand::Undo() { return std::exchange(done_, false) && field_.HasFocus() && UndoSelf(); }

bool ZT_TextFieldCommand::DoSelf() {
  field_.SetSelection(start_, start_ + static_cast<int32_t>(savedText_.length()));
  field_.InsertText_Unicode(newText_);
  // The field takes no more than fits.
  newText_ = newText_.substring(0, field_.GetSelection().end - start_);
  return true;
}

bool ZT_TextFieldCommand::UndoSelf() {
  field_.SetSelection(start_, NewTextEnd());
  field_.InsertText_Unicode(savedText_);
  field_.SetSelection(selection_.start, selection_.end);
  return true;
}

bool ZT_TextFieldCommand_InputChar::EndsAtCaret() const {
  return field_.GetSelection() == gui::TextRange{NewTextEnd(), NewTextEnd()};
}

void ZT_TextFieldCommand_InputChar::AddKeystroke(uint16_t code) {
  if (!std::exchange(hasTyped_, true) || !EndsAtCaret()) Restart();
  const CXString before = field_.GetTextAsString_Unicode();
  field_.AddCharacter(code);
  // What happened is read from the field: it may refuse a character, and Backspace may take two units.
  const int32_t caret = field_.GetSelection().end;
  if (caret < start_) {
    savedText_ = before.substring(caret, start_ - caret) + savedText_;
    start_ = caret;
  }
  newText_ = field_.GetTextAsString_Unicode().substring(start_, caret - start_);
}

void ZT_TextFieldCommand_InputChar::FinishSelf(ZT_UndoableCommand* command) {
  field_.OnFinishInputCharCommand(command);
}

bool ZT_TextFieldCommand_Cut::DoSelf() {
  if (savedText_.isEmpty()) throw ZT_MemoryException();
  gui::setClipboardText(savedText_);
  return ZT_TextFieldCommand::DoSelf();
}

bool ZT_TextFieldCommand_Copy::DoSelf() {
  if (!savedText_.isEmpty()) gui::setClipboardText(savedText_);
  return true;
}

ZT_TextFieldCommand_Paste::ZT_TextFieldCommand_Paste(ZT_TextField_SingleLine* field, std::string name)
    : ZT_TextFieldCommand(field, std::move(name)) {
  newText_ = field->TextToPaste();
}

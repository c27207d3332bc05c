// The Edit menu of a text field, and its undo manager.
#include "framework/menus/menu_enabler.h"
#include "framework/text/edit_commands.h"
#include "framework/text/text_field.h"
#include "framework/text/text_field_commands.h"
#include "framework/undo/undo_manager.h"
#include "platform/gui/transfer.h"

// ---- Without undo handling

bool ZT_TextField_SingleLine::HasTextToPaste() const { return gui::clipboardHas(gui::kFormatText); }

CXString ZT_TextField_SingleLine::TextToPaste() const { return gui::asOneLine(gui::clipboardText()); }

void ZT_TextField_SingleLine::OnCutCommand() {
  OnCopyCommand();
  OnClearCommand();
}

void ZT_TextField_SingleLine::OnPasteCommand() {
  if (!IsReadOnly() && HasTextToPaste()) InsertText_Unicode(TextToPaste());
}

void ZT_TextField_SingleLine::OnClearCommand() {
  if (!IsReadOnly() && HasSelection()) InsertText_Unicode({});
}

// ---- The undo manager

void ZT_TextField_SingleLine::SetUndoManager(ZT_UndoManager* manager) {
  if (manager == undoManager_) return;
  RemoveAttachment(undoManager_);
  delete std::exchange(undoManager_, manager);
  if (manager) AddAttachment(manager);
}

void ZT_TextField_SingleLine::OnFinishInputCharCommand(ZT_UndoableCommand* command) {
  if (typingCommand_ == command) typingCommand_ = nullptr;
  if (deletingCommand_ == command) deletingCommand_ = nullptr;
}

void ZT_TextField_SingleLine::EndTypingRuns() { typingCommand_ = deletingCommand_ = nullptr; }

void ZT_TextField_SingleLine::ForgetUndoHistory() {
  if (undoManager_) undoManager_->ClearHistory();
}

void ZT_TextField_SingleLine::UndoOrRedo(int32_t command) {
  if (handleUndo_ && undoManager_) return undoManager_->DoMenuCommand(command);
  command == kCmd_Undo ? Editor().undo() : Editor().redo();
  NoteEdit();
}

// ---- Commands

template <class Command>
void ZT_TextField_SingleLine::RunEditCommand(const char* name, void (ZT_TextField_SingleLine::*withoutUndo)()) {
  if (handleUndo_ && undoManager_ && HasFocus()) return PostCommand(new Command(this, name));
  ForgetUndoHistory();
  (this->*withoutUndo)();
}

bool ZT_TextField_SingleLine::CanDoEditCommand(int32_t command) const {
  const bool managed = handleUndo_ && undoManager_;
  switch (command) {
    case kCmd_Undo:
      return IsEditable() && (managed ? undoManager_->CanUndo() : Editor().canUndo());
    case kCmd_Redo:
      return IsEditable() && (managed ? undoManager_->CanRedo() : Editor().canRedo());
    case kCmd_Copy:
      return HasSelection();
    case kCmd_Paste:
      return IsEditable() && HasTextToPaste();
    case kCmd_SelectAll:
      return GetTextLength() > 0;
    default:
      return IsEditable() && HasSelection();
  }
}

int16_t ZT_TextField_SingleLine::DoMenuCommandExternal(int32_t command) {
  using Field = ZT_TextField_SingleLine;
  if (!ZT_EditActionOf(command)) return kCommandNotHandled;
  if (!CanDoEditCommand(command)) return kCommandHandled;
  EndTypingRuns();
  switch (command) {
    case kCmd_Cut:
      RunEditCommand<ZT_TextFieldCommand_Cut>("Cut Text", &Field::OnCutCommand);
      break;
    case kCmd_Copy:
      RunEditCommand<ZT_TextFieldCommand_Copy>("Copy Text", &Field::OnCopyCommand);
      break;
    case kCmd_Paste:
      if (IsValidText(TextToPaste())) RunEditCommand<ZT_TextFieldCommand_Paste>("Paste Text", &Field::OnPasteCommand);
      break;
    case kCmd_Clear:
      RunEditCommand<ZT_TextFieldCommand_Clear>("Clear Text", &Field::OnClearCommand);
      break;
    case kCmd_SelectAll:
      OnSelectAllCommand();
      break;
    default:
      UndoOrRedo(command);
  }
  return kCommandHandled;
}

int16_t ZT_TextField_SingleLine::DoMenuCommand(int32_t command) {
  const int16_t result = DoMenuCommandExternal(command);
  return result != kCommandNotHandled ? result : ZT_M_Commander::DoMenuCommand(command);
}

bool ZT_TextField_SingleLine::UpdateMenuStatusExternal(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!enabler || !ZT_EditActionOf(command)) return false;
  if (handleUndo_ && undoManager_ && command == kCmd_Undo) undoManager_->UpdateMenuStatus(0, enabler);
  if (CanDoEditCommand(command)) enabler->EnableMenuCommand(command);
  return true;
}

void ZT_TextField_SingleLine::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!UpdateMenuStatusExternal(command, enabler)) ZT_M_Commander::UpdateMenuStatus(command, enabler);
}

// How a text field takes keys, clicks, the focus and the target. A listener may delete the field, so code that goes on
// after a broadcast checks first.
#include "framework/core/utilities.h"
#include "framework/text/edit_commands.h"
#include "framework/text/text_field.h"
#include "framework/text/text_field_commands.h"

using gui::MessageCode;

namespace {

bool isArrowCode(uint16_t code) { return code >= gui::kKeyLeft && code <= gui::kKeyDown; }

}  // namespace

// ---- Messages

gui::Result ZT_TextField_SingleLine::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case MessageCode::kKeyDown:
    case MessageCode::kChar:
      return OnKeyMessage(message);
    case MessageCode::kLeftButtonDown:
      return OnLeftButtonDown(message);
    case MessageCode::kLeftDoubleClick:
    case MessageCode::kLeftButtonUp:
      return gui::Widget::passOn(message);
    case MessageCode::kNotify:
      // The control has changed the text in a way that no undo command knows about.
      ForgetUndoHistory();
      NoteEdit();
      return 0;
    default:
      return ZT_View::HandleWinProcMessage(message);
  }
}

gui::Result ZT_TextField_SingleLine::OnKeyMessage(const gui::Message& message) {
  const int32_t command = ZT_EditCommandOf(gui::editActionOf(message));
  if (command == kCmd_Clear && handleUndo_ && !HasSelection() && IsEditable()) {
    const CXString rest = CXString(Editor().text()).substring(GetSelection().end, 2);
    const bool isPair = rest.length() == 2 && rest[1] >= u'\xDC00' && rest[1] <= u'\xDFFF';
    Editor().select({GetSelection().end, GetSelection().end + (isPair ? 2 : 1)});
  }
  if (command != kCmd_None && (command != kCmd_Clear || handleUndo_)) return DoMenuCommandExternal(command);
  const bool deletesWord = message.key == gui::kKeyBackspace && (message.keyState & gui::kControl);
  // The system reports a text for Ctrl with a digit or a sign, but such a key is a shortcut and types nothing.
  const bool isShortcut = message.key > gui::kKeySpace && (message.keyState & gui::kControl);
  if (message.code == MessageCode::kKeyDown || deletesWord || isShortcut) return gui::Widget::passOn(message);
  return OnKeyDown(message.key, ZT_Event(message));
}

gui::Result ZT_TextField_SingleLine::OnLeftButtonDown(const gui::Message& message) {
  if (!IsVisible()) return 0;
  gui::Widget::passOn(message);
  if (broadcastSelection_ && !Broadcast(kMessageType_Selection, 0)) return 0;
  // A click elsewhere takes the focus item away without changing the target.
  if (IsCurrentTarget()) MoveFocus(true);
  SwitchTarget(this);
  return 0;
}

// ---- Keys

bool ZT_TextField_SingleLine::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (!IsEnabled()) return false;
  const auto window = Editor().weak();
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  const bool isKeyCode = event.Type() != MessageCode::kNone && !event.IsCharacter();
  if (!isKeyCode && InputKeystroke(key)) return false;
  const bool leaves = !isKeyCode && !event.IsCtrlKeyDown() && (key == gui::kKeyReturn || key == gui::kKeyTab);
  if (leaves && !window.expired()) Broadcast(kMessageType_TextEdit, GetPaneID());
  if (!IsValidTarget(superCommander)) return false;
  superCommander->DoKeyDown(key, event);
  return false;
}

bool ZT_TextField_SingleLine::InputKeystroke(uint16_t code, int32_t keyData) {
  if (code == gui::kKeyEscape && !Broadcast(kMessageType_TextEscape, ZT_Message::kNoMessage)) return true;
  if (IsFieldExitKey(code) && !IsValidText()) {
    SwitchTarget(this);
    return true;
  }
  if (IgnoreKey(code)) {
    SwitchTarget(GetSafeSuperCommander());
    return false;
  }
  if (IsFieldExitKey(code)) return false;

  switch (filter_ ? filter_->FilterKey(code) : ZT_KeyInputFilter_AlphaNumeric().FilterKey(code)) {
    case kCharStatus_Accept:
      TypeCharacter(code);
      break;
    case kCharStatus_Delete:
      TypeBackspace();
      break;
    case kCharStatus_Cursor:
      // The arrow keys never come here, so these codes are letters that the filter did not mean to accept.
      if (isArrowCode(code)) return false;
      AddCharacter(code, keyData);
      return true;
    case kCharStatus_Refuse:
      return false;
  }
  Broadcast(kMessageType_TextEdit, kTextMessage_Typed);
  return true;
}

ZT_TextFieldCommand_InputChar* ZT_TextField_SingleLine::CurrentRun(ZT_TextFieldCommand_InputChar*& command) {
  if (!handleUndo_ || !undoManager_ || IsReadOnly()) return nullptr;
  if (command && command->EndsAtCaret()) return command;
  // Only the latest command may grow, or undoing would meet another text than each one left behind.
  EndTypingRuns();
  command = new ZT_TextFieldCommand_InputChar(this, "Typing");
  PostCommand(command);
  return command;
}

void ZT_TextField_SingleLine::TypeCharacter(uint16_t code) {
  if (!AcceptsCharacter(code)) return;
  ZT_TextFieldCommand_InputChar* run = CurrentRun(typingCommand_);
  run ? run->AddKeystroke(code) : AddCharacter(code);
}

void ZT_TextField_SingleLine::TypeBackspace() {
  if (GetSelection().end == 0) return;
  ZT_TextFieldCommand_InputChar* run = CurrentRun(deletingCommand_);
  run ? run->AddKeystroke(gui::kKeyBackspace) : AddCharacter(gui::kKeyBackspace);
}

bool ZT_TextField_SingleLine::OnTabKey(uint16_t, const ZT_Event&) {
  SelectAll();
  enableCutCopyPasteCommands();
  return true;
}

// ---- The validator

void ZT_TextField_SingleLine::AttachValidator(ZT_TextValidator* validator) {
  validator_ = validator;
  if (validator) validator->SetTextField(this);
}

bool ZT_TextField_SingleLine::AcceptsCharacter(char16_t character) {
  if (!validator_ || validator_->IsValidChar(character)) return true;
  ZT_Beep();
  if (validator_->ReportsInvalidChars()) validator_->OnInvalidChar();
  return false;
}

bool ZT_TextField_SingleLine::IsValidText(const CXString& text) {
  return std::ranges::all_of(text, [this](char16_t character) { return AcceptsCharacter(character); });
}

bool ZT_TextField_SingleLine::IsValidText() {
  if (!validator_ || validator_->IsTextValid()) return true;
  validator_->OnInvalidText();
  SelectAll();
  return false;
}

bool ZT_TextField_SingleLine::CanStopBeingTarget() {
  if (!validator_ || validator_->IsTextValid()) return true;
  ZT_Beep();
  return false;
}

// ---- Focus and target

void ZT_TextField_SingleLine::MoveFocus(bool focus) {
  ZT_View::SetFocus(focus);
  if (focus) {
    gFocusTextItem = this;
    return Editor().setFocus();
  }
  if (gFocusTextItem == this) gFocusTextItem = nullptr;
  if (Editor().hasFocus() && Editor().parent()) Editor().parent()->setFocus();
}

void ZT_TextField_SingleLine::SetFocus(bool focus) {
  MoveFocus(focus);
  Broadcast(kMessageType_Control, focus ? kTextMessage_GotFocus : kTextMessage_LostFocus);
}

void ZT_TextField_SingleLine::ResetFocusItem(ZT_Pane* pane) {
  auto* field = dynamic_cast<ZT_TextField_SingleLine*>(gFocusTextItem);
  if (field && field != pane && field->focusResetAllowed_) field->StopBeingTargetSelf();
}

void ZT_TextField_SingleLine::SetTargetSelf() {
  if (!Broadcast(kMessageType_Control, kTextMessage_BecameTarget)) return;
  StartIdling();
  if (IsCurrentTarget() && wantsFocus_) SetFocus(true);
}

void ZT_TextField_SingleLine::StopBeingTargetSelf() {
  const auto window = Editor().weak();
  StopIdling();
  SetFocus(false);
  if (!window.expired()) Broadcast(kMessageType_Control, kTextMessage_StoppedBeingTarget);
}

void ZT_TextField_SingleLine::ActivateSelf() {
  if (!IsCurrentTarget()) return;
  if (IsVisible()) StartIdling();
  if (wantsFocus_) SetFocus(true);
}

void ZT_TextField_SingleLine::DeactivateSelf() {
  StopIdling();
  if (HasFocus()) SetFocus(false);
}

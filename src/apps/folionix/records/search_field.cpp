/*
 * Turns typing into the events the owner acts on. After each input that may change the text,
 * NoticeChange() compares the words with those last noticed and starts the pause timer if they
 * differ. Return and Escape confirm at once, and leaving the field ends a running pause early, so
 * that the owner hears of the words first.
 */
#include "apps/folionix/records/search_field.h"

#include "apps/folionix/records/record_texts.h"
#include "framework/commander/commands.h"
#include "framework/events/event.h"
#include "platform/gui/accessibility.h"

namespace {

constexpr std::chrono::milliseconds kTypingPause{250};

}  // namespace

CSearchField::CSearchField(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                           std::function<void(Event)> onEvent)
    : ZT_TextField_SingleLine(superview, superCommander, info),
      onEvent_(std::move(onEvent)),
      pause_([this] { onEvent_(Event::kPaused); }) {
  Editor().setPrompt(moduleString(RecordText::kSearchPrompt));
  gui::setAccessibleName(Editor(), moduleString(RecordText::kSearchPrompt));
}

void CSearchField::SetWords(const CXString& words) {
  if (GetWords() != words) SetText_Unicode(words);
  // Marks the words as known and stops the timer, so no pause is reported for them.
  noticed_ = words;
  pause_.stop();
}

void CSearchField::NoticeChange() {
  const CXString words = GetWords();
  // The words are trimmed, so a blank typed at the end does not count as a change.
  if (std::exchange(noticed_, words) != words) pause_.startOnce(kTypingPause);
}

void CSearchField::EndPause() {
  if (!pause_.isRunning()) return;
  pause_.stop();
  onEvent_(Event::kPaused);
}

void CSearchField::Confirm() {
  // The text stays; this stops the timer, so that no pause follows the confirmation.
  SetWords(GetWords());
  onEvent_(Event::kConfirmed);
}

bool CSearchField::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyEscape) SetWords({});
  if (key == gui::kKeyReturn || key == gui::kKeyEscape) {
    Confirm();
    return true;
  }
  if (key == gui::kKeyTab) EndPause();
  // Handling the key may destroy the field, so its members may be touched only while the editor
  // still lives.
  const auto alive = Editor().weak();
  const bool used = ZT_TextField_SingleLine::OnKeyDown(key, event);
  if (!alive.expired()) NoticeChange();
  return used;
}

gui::Result CSearchField::HandleWinProcMessage(const gui::Message& message) {
  // Both keys are taken before the editor can move its caret.
  if (message.code == gui::MessageCode::kKeyDown && !message.isCharacter &&
      (message.key == gui::kKeyDown || message.key == gui::kKeyUp)) {
    if (message.key == gui::kKeyDown) EndPause();
    onEvent_(message.key == gui::kKeyDown ? Event::kLeft : Event::kRecalled);
    return 0;
  }
  const auto alive = Editor().weak();
  const gui::Result result = ZT_TextField_SingleLine::HandleWinProcMessage(message);
  if (!alive.expired() && message.code == gui::MessageCode::kNotify) NoticeChange();
  return result;
}

int16_t CSearchField::DoMenuCommandExternal(int32_t command) {
  const auto alive = Editor().weak();
  const int16_t result = ZT_TextField_SingleLine::DoMenuCommandExternal(command);
  if (!alive.expired()) NoticeChange();
  // Others will take it.
  if (!alive.expired() && result == kCommandNotHandled) EndPause();
  return result;
}

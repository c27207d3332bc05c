// A text field for search words: Return searches, Escape empties it, Up recalls earlier words, and Down leaves it for
// the results. Main thread only.
#pragma once

#include <functional>

#include "framework/text/text_field.h"
#include "platform/gui/event_loop.h"

class CSearchField final : public ZT_TextField_SingleLine {
 public:
  enum class Event { kPaused, kConfirmed, kRecalled, kLeft };

  /// `kPaused` comes when the user has changed the words and then stopped for a moment.
  CSearchField(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
               std::function<void(Event)> onEvent);

  CXString GetWords() const { return GetTextAsString_Unicode().trimmed(); }
  /// Causes no event.
  void SetWords(const CXString& words);

  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  int16_t DoMenuCommandExternal(int32_t command) override;

 private:
  void NoticeChange();
  /// Whatever leaves the field or is done from it means what the words find.
  void EndPause();
  void Confirm();

  const std::function<void(Event)> onEvent_;
  CXString noticed_;
  gui::Timer pause_;
};

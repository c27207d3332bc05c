// Keeps what people type, and the second half of a double click, from answering a question that has just opened. Main
// thread only.
#pragma once

#include <chrono>
#include <functional>

class QWidget;

namespace gui {

/// Since a key last went down in one of the program's windows.
std::chrono::milliseconds timeSinceKey();
/// Whether somebody is typing into text fields, goes on to the next one, or makes one of the pauses in which people
/// look for a word. False after the answer to a dialog, as he may await the next one.
bool isTypingText();
/// When the last press of a mouse button that came to the program was made. It may have waited since.
std::chrono::steady_clock::time_point timeOfPress();
/// When the mouse last moved over one of the program's windows.
std::chrono::steady_clock::time_point timeOfMouseMove();
/// Whether one of the program's windows has the keyboard. What opens by itself while another program has it may take it
/// away, and what is typed there would go nowhere.
bool hasKeyboard();

/// Guards a window in which there is nothing to type, for as long as it is open.
///
/// Where a text field had the keyboard, the window takes letters only with Alt, and other keys only after a pause. All
/// else waits, and goes on to the field that has the keyboard afterwards. Once somebody has clicked another place
/// behind it, or a text where none had the keyboard, it takes the same keys, and the others go nowhere. A window that
/// has opened by itself takes no key in its first second, and letters only with Alt. Any other takes all keys.
///
/// One that asks nothing, since it shows how far some work has come, takes only Escape in place of a text field,
/// however long the pause was.
///
/// What somebody clicks or types behind his answer, before the window has gone, is meant for those behind it, and
/// waits.
class TypingGuard {
 public:
  /// `isAnswered` tells that the window is only about to go. One that is hidden by then needs none.
  explicit TypingGuard(const QWidget* window, bool asks = true, std::function<bool()> isAnswered = {});
  ~TypingGuard();
  TypingGuard(const TypingGuard&) = delete;
  TypingGuard& operator=(const TypingGuard&) = delete;
};

/// Gives the widget the keyboard. Qt alone would have an input method drop the keys that it has not answered yet.
void moveKeyboard(QWidget& widget);

/// Gives the text field that has the keyboard the word that an input method is still composing for it.
void finishComposing();

/// To be called when the user stays where the question came from: what waits was meant for the next place.
void dropWaitingKeys();

/// Runs a dialog with a text field of its own, which gets nothing of what waits for the text behind it.
void runBeforeWaitingKeys(const std::function<void()>& dialog);

}  // namespace gui

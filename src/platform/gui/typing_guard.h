// Keeps what people type from answering a message that opens in the middle of a word. Main thread only.
#pragma once

#include <chrono>

class QWidget;

namespace gui {

/// Since a key last went down in one of the program's windows.
std::chrono::milliseconds timeSinceKey();

/// While this lives, a window that has opened by itself takes no key in its first second, and letters only with Alt.
/// One that opens at the user's command takes them all.
class TypingGuard {
 public:
  explicit TypingGuard(const QWidget* window);
  ~TypingGuard();
  TypingGuard(const TypingGuard&) = delete;
  TypingGuard& operator=(const TypingGuard&) = delete;
};

}  // namespace gui

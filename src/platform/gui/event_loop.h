// The steps of the event loop, posted work and timers. Main thread only, except where noted.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "platform/gui/message.h"

class QTimer;
class QWidget;

namespace gui {

/// Sees a key or mouse event before any widget does. The event goes on only if the hook calls deliverInput. Positions
/// are on the screen, and the `value` of a key message is its VirtualKey.
using InputHook = std::function<void(const Message&)>;

/// Handles the pending events, with `wait` after waiting for one. The hook does not see the input of loops that run
/// inside this step. Answers the last input; else kWakeUp or kTimer when work was done; else kPaint when only Qt was
/// busy; else kNone.
Message processEvents(bool wait, const InputHook& hook = {});

/// Lets the input that a hook was given reach its widget. Does nothing for any other message.
void deliverInput(const Message& message);

/// Runs `work` from the event loop, nested loops included, and ends the waiting step. Any thread.
void post(std::function<void()> work);

/// Whether a VirtualKey went down in one of the program's windows and has not come up.
bool isKeyHeld(uint16_t virtualKey);

/// Makes a widget and its children deaf to the user without greying them.
void setInputBlocked(QWidget* widget, bool blocked);
bool isInputBlocked(const QWidget* widget);

/// Calls back from the event loop. May be destroyed inside its callback.
class Timer {
 public:
  explicit Timer(std::function<void()> callback = {});
  ~Timer();
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;

  void start(std::chrono::milliseconds period);
  void startOnce(std::chrono::milliseconds delay);
  void stop();
  bool isRunning() const;

 private:
  QTimer& native();

  std::function<void()> callback_;
  QTimer* timer_ = nullptr;
};

}  // namespace gui

// The state of mouse and keyboard, and short modal loops that follow them. Main thread only.
#pragma once

#include <chrono>
#include <functional>

#include "platform/gui/message.h"

namespace gui {

/// The KeyState bits as of the latest input event; 0 while no user interface runs.
uint16_t currentKeyState();
Point mouseScreenPosition();
/// The clock of Message::time.
uint32_t messageTime();
/// How far the mouse may slip during a click, in either direction, as the desktop has it.
int32_t clickSlip();

/// For a double click whose two presses were for different things: makes it an ordinary press.
Message asFirstPress(Message press);

struct TrackingOptions {
  bool takeKeys = false;              ///< The callback sees key presses first, and keeps the one that ends it.
  std::chrono::milliseconds tick{0};  ///< When not 0, the callback gets a kTimer this often.
};

/// Hands every mouse message of the program to `onMessage`, placed relative to `widget`, until it
/// answers false or the widget goes. Other events are handled as usual meanwhile. Input that comes after its end waits
/// until the caller has returned or runs a loop of its own.
void trackInput(Widget& widget, const TrackingOptions& options, const std::function<bool(const Message&)>& onMessage);

}  // namespace gui

// Keeps the windows alive while the main thread is busy with a long operation. Main thread only.
#pragma once

#include <functional>

/// Handles a few pending events. These may report progress themselves: a call from within them does nothing.
void pumpEvents();
/// The same after `update` has changed a window, and has answered true.
void pumpEventsAfter(const std::function<bool()>& update);
/// Whether the caller runs within one of these, and so in the middle of such an operation.
bool isInOperation();

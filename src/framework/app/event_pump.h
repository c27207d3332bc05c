// Keeps the windows alive while the main thread is busy with a long operation. Main thread only.
#pragma once

/// Handles a few pending events. These may report progress themselves: a call from within them does nothing.
void pumpEvents();

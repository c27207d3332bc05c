// Lets a test's thread act as the main thread's loop, for code that posts actions to it.
#pragma once

#include <functional>

/// Does the work on another thread, and runs the main thread's actions until it has ended and none are left.
void runOnWorkerThread(const std::function<void()>& work);

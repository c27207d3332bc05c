// The one wait behind events, sleeps and joins.
#pragma once

#include <chrono>
#include <condition_variable>
#include <stop_token>

#include "base/thread/event.h"

/// Waits until `done`, the time-out or a stop request, and answers `done`.
template <class Done>
bool timedWait(std::condition_variable_any& changed, std::unique_lock<std::mutex>& guard, uint32_t milliseconds,
               const std::stop_token& stop, Done done) {
  if (milliseconds == 0) return done();
  if (milliseconds == kWaitForever) return changed.wait(guard, stop, done);
  return changed.wait_for(guard, stop, std::chrono::milliseconds(milliseconds), done);
}

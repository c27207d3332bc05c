// Waiting for a peer on a thread that the peer's answer may need.
#pragma once

#include <condition_variable>
#include <mutex>

#include "base/thread/main_thread.h"
#include "components/network/transport.h"

namespace network {

/// How often a main thread that waits for callbacks runs the actions that they post to it.
inline constexpr std::chrono::milliseconds kMainThreadTurn{20};

template <class Test>
bool waitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& guard, Deadline deadline,
               bool serveActions, Test done) {
  if (!serveActions || !isMainThread()) return changed.wait_until(guard, deadline, done);
  while (!changed.wait_until(guard, std::min(deadline, Clock::now() + kMainThreadTurn), done)) {
    if (Clock::now() >= deadline) return false;
    guard.unlock();
    runMainThreadActions();
    guard.lock();
  }
  return true;
}

}  // namespace network

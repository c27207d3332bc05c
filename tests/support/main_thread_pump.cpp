#include "tests/support/main_thread_pump.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "base/thread/main_thread.h"

namespace {

// A condition may come true without any action being posted.
constexpr uint32_t kRecheckMilliseconds = 2;
constexpr std::chrono::minutes kPatience(1);

}  // namespace

bool pumpMainThreadUntil(const std::function<bool()>& condition) {
  const auto deadline = std::chrono::steady_clock::now() + kPatience;
  while (!condition()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    waitAndRunMainThreadActions(kRecheckMilliseconds);
  }
  return true;
}

void runOnWorkerThread(const std::function<void()>& work) {
  std::atomic<bool> ended = false;
  const std::jthread worker([&] {
    work();
    ended = true;
  });
  while (!ended) waitAndRunMainThreadActions(kRecheckMilliseconds);
  runMainThreadActions();
}

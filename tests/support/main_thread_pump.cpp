#include "tests/support/main_thread_pump.h"

#include <atomic>
#include <thread>

#include "base/thread/main_thread.h"

namespace {

// The work may end without any action being posted.
constexpr uint32_t kRecheckMilliseconds = 2;

}  // namespace

void runOnWorkerThread(const std::function<void()>& work) {
  std::atomic<bool> ended = false;
  const std::jthread worker([&] {
    work();
    ended = true;
  });
  while (!ended) waitAndRunMainThreadActions(kRecheckMilliseconds);
  runMainThreadActions();
}

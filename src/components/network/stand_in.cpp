#include "components/network/stand_in.h"

#include "components/network/connection.h"

namespace network {
namespace {

constexpr uint32_t kPauseMs = 2;

}  // namespace

void StandIn::watch(std::shared_ptr<Connection> connection) {
  {
    const std::scoped_lock guard(lock_);
    if (!stopped_ && start()) {
      watched_.push_back(std::move(connection));
      changed_.notify_one();
      return;
    }
  }
  connection->needsWatching(false);
}

void StandIn::stop() {
  Connections left;
  {
    const std::scoped_lock guard(lock_);
    stopped_ = true;
  }
  CZthThread::stop();
  {
    const std::scoped_lock guard(lock_);
    left.swap(watched_);
  }
  for (const auto& connection : left) connection->needsWatching(false);
}

void StandIn::run() {
  std::unique_lock guard(lock_);
  while (changed_.wait(guard, currentStopToken(), [&] { return !watched_.empty(); })) {
    guard.unlock();
    sleepMilliSecs(kPauseMs);
    guard.lock();
    Connections watched = std::exchange(watched_, {});
    guard.unlock();
    std::erase_if(watched, [](const auto& connection) { return !connection->needsWatching(true); });
    guard.lock();
    std::ranges::move(watched, std::back_inserter(watched_));
  }
}

}  // namespace network

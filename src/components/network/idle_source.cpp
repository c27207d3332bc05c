#include "components/network/idle_source.h"

#include <algorithm>

#include "base/error/error.h"

namespace network {
namespace {

constexpr uint32_t kPauseMs = 250;

}  // namespace

void IdleSource::add(INotifyIdle* listener) {
  const std::scoped_lock guard(lock_);
  if (std::ranges::count(listeners_, listener) == 0) listeners_.push_back(listener);
  changed_.notify_all();
}

void IdleSource::remove(IUnknown* listener) {
  std::unique_lock guard(lock_);
  std::erase(listeners_, listener);
  changed_.wait(guard, [&] { return beingCalled_ != listener || caller_ == std::this_thread::get_id(); });
}

bool IdleSource::notifyAll() {
  const ErrorSilencer quiet;
  std::unique_lock guard(lock_);
  if (beingCalled_) return false;
  caller_ = std::this_thread::get_id();

  bool moreWork = false;
  for (INotifyIdle* listener : std::vector(listeners_)) {
    if (std::ranges::count(listeners_, listener) == 0) continue;
    beingCalled_ = listener;
    guard.unlock();
    listener->onIdle(&moreWork);
    guard.lock();
    beingCalled_ = nullptr;
    changed_.notify_all();
  }
  return moreWork;
}

void IdleSource::run() {
  while (!stopRequested()) {
    if (!notifyAll()) sleepMilliSecs(kPauseMs);
    std::unique_lock guard(lock_);
    changed_.wait(guard, currentStopToken(), [&] { return !listeners_.empty(); });
  }
}

}  // namespace network

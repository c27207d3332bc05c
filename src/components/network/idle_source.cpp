#include "components/network/idle_source.h"

#include <algorithm>

#include "base/error/error.h"

namespace network {
namespace {

constexpr std::chrono::milliseconds kPause{250};
constexpr std::chrono::milliseconds kRestingPause{1000};
constexpr int32_t kRoundsBeforeRest = 4;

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
    if (notifyAll()) {
      quietRounds_ = 0;
    } else {
      pause();
    }
    std::unique_lock guard(lock_);
    changed_.wait(guard, currentStopToken(), [&] { return !listeners_.empty(); });
  }
}

void IdleSource::pause() {
  resting_ = quietRounds_ >= kRoundsBeforeRest;
  std::unique_lock guard(lock_);
  changed_.wait_for(guard, currentStopToken(), resting_ ? kRestingPause : kPause, [&] { return resting_ && active_; });
  resting_ = false;
  quietRounds_ = active_.exchange(false) ? 0 : quietRounds_ + 1;
}

void IdleSource::noteActivity() {
  active_ = true;
  if (!resting_) return;
  const std::scoped_lock guard(lock_);
  changed_.notify_all();
}

}  // namespace network

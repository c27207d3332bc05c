#include "engine/storage/container/commit_timer.h"

namespace storage {
void CommitTimer::request(std::chrono::milliseconds delay) {
  const std::scoped_lock guard(lock_);
  const Clock::time_point due = Clock::now() + delay;
  if (due_ && *due_ <= due) return;
  due_ = due;
  if (!thread_.joinable()) thread_ = std::thread([this] { run(); });
  changed_.notify_one();
}

void CommitTimer::satisfy() {
  const std::scoped_lock guard(lock_);
  due_.reset();
  changed_.notify_one();
}

void CommitTimer::stop() {
  std::unique_lock guard(lock_);
  if (!thread_.joinable() || stopping_) return;
  stopping_ = true;
  changed_.notify_one();
  guard.unlock();
  thread_.join();
  guard.lock();
  stopping_ = false;
  due_.reset();
}

void CommitTimer::run() {
  std::unique_lock guard(lock_);
  while (!stopping_) {
    const std::optional<Clock::time_point> due = due_;
    const auto hasChanged = [&] { return stopping_ || due_ != due; };
    if (!due) {
      changed_.wait(guard, hasChanged);
    } else if (!changed_.wait_until(guard, *due, hasChanged)) {
      guard.unlock();
      commit_();
      guard.lock();
    }
  }
}

}  // namespace storage

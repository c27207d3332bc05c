#include "engine/storage/container/commit_timer.h"

namespace storage {
namespace {

constexpr std::chrono::milliseconds kDelay{900};

}  // namespace

bool CommitTimer::request() {
  const std::scoped_lock guard(lock_);
  if (due_) return Clock::now() >= *due_;
  due_ = Clock::now() + kDelay;
  if (!thread_.joinable()) thread_ = std::thread([this] { run(); });
  changed_.notify_one();
  return false;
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

// A commit that had to stand back for a writer is not tried again: the writer finds it overdue when it has finished.
void CommitTimer::run() {
  std::unique_lock guard(lock_);
  while (!stopping_) {
    const std::optional<Clock::time_point> due = due_;
    const auto hasChanged = [&] { return stopping_ || due_ != due; };
    if (due && !changed_.wait_until(guard, *due, hasChanged)) {
      guard.unlock();
      commit_();
      guard.lock();
    }
    changed_.wait(guard, hasChanged);
  }
}

}  // namespace storage

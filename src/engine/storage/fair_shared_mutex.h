// A std::shared_mutex lets readers overtake a waiting writer for as long as others are reading.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <shared_mutex>

namespace storage {

/// Works with the standard guards.
class FairSharedMutex {
 public:
  void lock() {
    ++waitingWriters_;
    {
      const std::scoped_lock turn(turn_);
      mutex_.lock();
    }
    --waitingWriters_;
  }
  void unlock() { mutex_.unlock(); }

  void lock_shared() {
    // Not forever, as the thread may be reading already.
    if (waitingWriters_ > 0) const std::unique_lock behindWriters(turn_, kPatience);
    mutex_.lock_shared();
  }
  void unlock_shared() { mutex_.unlock_shared(); }

 private:
  static constexpr std::chrono::seconds kPatience{1};

  std::shared_mutex mutex_;
  std::timed_mutex turn_;
  std::atomic<int32_t> waitingWriters_ = 0;
};

}  // namespace storage

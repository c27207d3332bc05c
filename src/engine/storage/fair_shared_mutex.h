// A std::shared_mutex lets readers overtake a waiting writer for as long as others are reading.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <shared_mutex>

namespace storage {

/// Works with the standard guards.
class FairSharedMutex {
 public:
  void lock() {
    ++waitingWriters_;
    mutex_.lock();
    {
      const std::scoped_lock guard(turns_);
      --waitingWriters_;
      ++writersLetIn_;
    }
    writerLetIn_.notify_all();
  }
  void unlock() { mutex_.unlock(); }

  void lock_shared() {
    if (waitingWriters_ > 0) letWriterIn();
    mutex_.lock_shared();
  }
  void unlock_shared() { mutex_.unlock_shared(); }

 private:
  /// Doesn't wait forever, as the thread may be reading already.
  void letWriterIn() {
    static constexpr std::chrono::seconds kPatience{1};
    std::unique_lock guard(turns_);
    writerLetIn_.wait_for(guard, kPatience,
                          [this, before = writersLetIn_] { return waitingWriters_ == 0 || writersLetIn_ != before; });
  }

  std::shared_mutex mutex_;
  std::atomic<int32_t> waitingWriters_ = 0;
  std::mutex turns_;
  std::condition_variable writerLetIn_;
  uint64_t writersLetIn_ = 0;
};

}  // namespace storage

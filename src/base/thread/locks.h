// The locks of the whole system. All are re-entrant, and all work with the standard guards: `std::scoped_lock` and
// `std::unique_lock`, and `std::shared_lock` for reading.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <shared_mutex>
#include <thread>
#include <vector>

class CZthSimpleLock {
 public:
  void lock() { mutex_.lock(); }
  bool tryLock() { return mutex_.try_lock(); }
  bool try_lock() { return tryLock(); }
  void unlock() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

/// A lock that tells how deeply its owner holds it.
class CZthRecursiveLock {
 public:
  /// Both answer the new depth.
  int32_t lock() {
    mutex_.lock();
    return ++depth_;
  }
  int32_t unlock() {
    const int32_t depth = --depth_;
    mutex_.unlock();
    return depth;
  }

  bool tryLock() {
    if (!mutex_.try_lock()) return false;
    ++depth_;
    return true;
  }
  bool try_lock() { return tryLock(); }

 private:
  std::recursive_mutex mutex_;
  int32_t depth_ = 0;
};

/// Many readers or one writer. A waiting writer holds back new readers, but never a thread that is inside already.
/// When a writer leaves, the readers that waited for it go before the next writer, so neither side starves.
/// The writer may also read. A reader that asks to write waits for the other readers, so only one may do so at a time.
class CZthReadWriteLock {
 public:
  void readlock();
  bool tryReadlock();
  void readunlock();
  void writelock();
  void writeunlock();

  /// Whether somebody waits to write. It is only a hint, and quick.
  bool isWriterWaiting() const { return waitingWriters_.load(std::memory_order_relaxed) > 0; }
  /// Lets go of the `depth` read locks that the thread holds, and takes them again behind the next writer. Does nothing
  /// when it holds another number, or writes.
  void letWriterIn(int32_t depth);

  /// Keeps writers out and lets everybody read: a writer that waits holds back no reader meanwhile. It comes before the
  /// waiting writers, and gives up when a write outlasts `patience`. The writer itself gets it at once, and keeps it
  /// beyond its own write.
  bool holdWriters(std::chrono::milliseconds patience);
  void releaseWriters();

  void lock_shared() { readlock(); }
  bool try_lock_shared() { return tryReadlock(); }
  void unlock_shared() { readunlock(); }
  void lock() { writelock(); }
  void unlock() { writeunlock(); }

 private:
  void waitToRead(std::unique_lock<std::mutex>& guard);
  bool mayRead(std::thread::id thread) const;
  bool mayWrite(std::thread::id thread) const;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::thread::id> readers_;  ///< One entry for each read lock that is held.
  std::thread::id writer_;
  int32_t writeDepth_ = 0;
  std::atomic<int32_t> waitingWriters_ = 0;
  int32_t waitingReaders_ = 0;
  int32_t admittedReaders_ = 0;  ///< Those of them that go before the next writer.
  uint64_t writersGone_ = 0;
  int32_t waitingHolders_ = 0;
  int32_t holders_ = 0;  ///< Those that keep the writers out.
};

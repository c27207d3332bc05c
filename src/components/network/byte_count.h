// A sum of bytes that threads can wait on. Changing it takes no lock while nobody waits.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>

#include "base/thread/thread.h"
#include "base/util/scope_guard.h"
#include "components/network/transport.h"

namespace network {

class ByteCount {
 public:
  size_t value() const { return bytes_; }
  void add(size_t bytes) { bytes_ += bytes; }
  bool addWithin(size_t bytes, size_t limit) {
    size_t sum = bytes_;
    do {
      if (sum + bytes > limit) return false;
    } while (!bytes_.compare_exchange_weak(sum, sum + bytes));
    return true;
  }
  void remove(size_t bytes) {
    bytes_ -= bytes;
    wake();
  }

  /// Has the waiting threads look again.
  void wake() {
    if (!waiting_) return;
    { const std::scoped_lock guard(lock_); }
    changed_.notify_all();
  }

  /// False when the deadline comes first, or the calling thread is asked to stop.
  template <class Test>
  bool waitUntil(Deadline deadline, Test holds) {
    if (holds()) return true;
    std::unique_lock guard(lock_);
    ++waiting_;
    const ScopeGuard done([this] { --waiting_; });
    return changed_.wait_until(guard, CZthThread::currentStopToken(), deadline, holds);
  }

 private:
  std::atomic<size_t> bytes_ = 0;
  std::atomic<int> waiting_ = 0;
  std::mutex lock_;
  std::condition_variable_any changed_;
};

}  // namespace network

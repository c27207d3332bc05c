// Lets notices that carry a count leave in the order in which their counts were read. Safe to call from any thread.
#pragma once

#include <atomic>
#include <mutex>

#include "platform/com/unknown.h"

class CountedNotices {
 public:
  /// `send(count)` must not wait. Reading a count may wait for a change on another thread, which sends notices itself:
  /// so no lock is held meanwhile, and a count that another notice has overtaken is read again.
  template <class ReadCount, class Send>
  HRESULT send(const ReadCount& readCount, const Send& send) {
    for (;;) {
      const uint64_t before = sent_;
      int32_t count = 0;
      if (FAILED(readCount(&count))) return E_FAIL;
      const std::scoped_lock guard(lock_);
      if (sent_ != before) continue;
      ++sent_;
      return send(count);
    }
  }

 private:
  std::mutex lock_;
  std::atomic<uint64_t> sent_ = 0;
};

// An answer of a stub, kept by its proxy for as long as the stub's notices keep it true. Safe to call from any thread.
//
// An answer and a notice come on different threads, so one that was overtaken by a notice must not be kept:
//
//   const uint32_t before = count_.changes();
//   const bool mayKeep = isRegistered();
//   ... ask the stub ...
//   if (mayKeep) count_.keep(before, answer);
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

namespace remote {

template <class T>
class NoticedAnswer {
 public:
  std::optional<T> get() const {
    const std::scoped_lock guard(lock_);
    return answer_;
  }

  uint32_t changes() const {
    const std::scoped_lock guard(lock_);
    return changes_;
  }

  void keep(uint32_t changesBefore, T answer) {
    std::optional<T> kept(std::move(answer));  // The earlier one goes outside the lock.
    const std::scoped_lock guard(lock_);
    if (changes_ == changesBefore) std::swap(answer_, kept);
  }

  /// To be called for each notice of a change, and when there will be no more notices.
  void drop() {
    std::optional<T> dropped;
    const std::scoped_lock guard(lock_);
    ++changes_;
    std::swap(answer_, dropped);
  }

 private:
  mutable std::mutex lock_;
  uint32_t changes_ = 0;
  std::optional<T> answer_;
};

}  // namespace remote

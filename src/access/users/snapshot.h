// Something that is read once, and again after it has been dropped. Any thread may ask for it or drop it, also while
// another reads it.
#pragma once

#include <memory>
#include <mutex>
#include <utility>

template <class T>
class Snapshot {
 public:
  using Pointer = std::shared_ptr<const T>;

  /// `load` answers null on failure, and is then called again next time. Only one thread runs it at a time.
  template <class Load>
  Pointer get(const Load& load) {
    if (auto known = peek()) return known;
    const std::scoped_lock loading(loadLock_);
    const auto [known, drops] = state();
    if (known) return known;
    Pointer loaded = load();
    const std::scoped_lock guard(lock_);
    if (drops == drops_) value_ = loaded;
    return loaded;
  }

  void drop() {
    Pointer dropped;  // Outlives the guard.
    const std::scoped_lock guard(lock_);
    ++drops_;
    std::swap(value_, dropped);
  }

 private:
  Pointer peek() const { return state().first; }

  std::pair<Pointer, uint64_t> state() const {
    const std::scoped_lock guard(lock_);
    return {value_, drops_};
  }

  std::mutex loadLock_;
  mutable std::mutex lock_;
  Pointer value_;
  uint64_t drops_ = 0;
};

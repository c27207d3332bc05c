// A counted reference that one thread may clear while others take copies of it.
#pragma once

#include <mutex>

#include "services/heap/ref.h"

template <class T>
class SharedRef {
 public:
  CRefPtr<T> get() const {
    const std::scoped_lock guard(lock_);
    return object_;
  }

  /// Takes no reference.
  T* peek() const {
    const std::scoped_lock guard(lock_);
    return object_;
  }

  /// Answers the previous object, which is thus released outside the lock.
  CRefPtr<T> set(CRefPtr<T> object) {
    const std::scoped_lock guard(lock_);
    std::swap(object_, object);
    return object;
  }

  bool setIfEmpty(const CRefPtr<T>& object) {
    const std::scoped_lock guard(lock_);
    if (object_) return false;
    object_ = object;
    return true;
  }

  CRefPtr<T> take() { return set(nullptr); }

 private:
  mutable std::mutex lock_;
  CRefPtr<T> object_;
};

/// Moves a reference into an out argument. False, with null handed out, when there is no object.
template <class T, class U>
bool giveRef(CRefPtr<T> object, U** result) {
  *result = object.detach();
  return *result != nullptr;
}

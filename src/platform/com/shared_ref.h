// Values that several threads read and replace, each time as a whole.
#pragma once

#include <mutex>
#include <utility>

#include "platform/com/interface_ptr.h"

template <class Value>
class Shared {
 public:
  Value get() const {
    const std::scoped_lock guard(lock_);
    return value_;
  }

  /// Answers the previous value, so that whatever it holds is released outside the lock.
  Value set(Value value) {
    const std::scoped_lock guard(lock_);
    std::swap(value_, value);
    return value;
  }

  Value take() { return set({}); }

  /// Keeps `value` unless another thread was first, and answers the one that is kept.
  Value keepFirst(const Value& value) {
    const std::scoped_lock guard(lock_);
    if (!value_) value_ = value;
    return value_;
  }

 protected:
  mutable std::mutex lock_;
  Value value_ = {};
};

/// A counted reference that one thread may clear while others take copies of it.
template <class T>
class SharedRef : public Shared<CInterfacePtr<T>> {
 public:
  /// Takes no reference.
  T* peek() const {
    const std::scoped_lock guard(this->lock_);
    return this->value_;
  }

  bool setIfEmpty(const CInterfacePtr<T>& object) {
    const std::scoped_lock guard(this->lock_);
    if (this->value_) return false;
    this->value_ = object;
    return true;
  }
};

/// Moves a reference into an out argument. False, with null handed out, when there is no object.
template <class T, class U>
bool giveRef(CInterfacePtr<T> object, U** result) {
  *result = object.detach();
  return *result != nullptr;
}

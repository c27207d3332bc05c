// A small value of which each thread sees its own, for where `thread_local` cannot be used, such as a member.
#pragma once

#include <pthread.h>

#include <cstring>
#include <type_traits>

/// A thread that has stored nothing, or zero, reads the default.
template <class T>
class CZthLocalStorage {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof(void*));

 public:
  explicit CZthLocalStorage(T defaultValue = T())
      : default_(defaultValue), allocated_(pthread_key_create(&key_, nullptr) == 0) {}
  CZthLocalStorage(const CZthLocalStorage&) = delete;
  CZthLocalStorage& operator=(const CZthLocalStorage&) = delete;
  ~CZthLocalStorage() {
    if (allocated_) pthread_key_delete(key_);
  }

  T get() const {
    T value = default_;
    if (const void* slot = allocated_ ? pthread_getspecific(key_) : nullptr) std::memcpy(&value, &slot, sizeof value);
    return value;
  }

  void set(T value) {
    void* slot = nullptr;
    std::memcpy(&slot, &value, sizeof value);
    if (allocated_) pthread_setspecific(key_, slot);
  }

 private:
  T default_;
  pthread_key_t key_{};
  bool allocated_;
};

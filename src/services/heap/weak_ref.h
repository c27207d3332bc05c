// Lets a sink's callback reach the object that owns the sink, from any thread, without keeping that object alive.
#pragma once

#include <cstdint>
#include <mutex>
#include <unordered_map>

#include "services/heap/identity.h"
#include "services/heap/ref.h"

/// A member of `T`, which derives from CObjectHeap.
template <class T>
class WeakSelf {
 public:
  explicit WeakSelf(T* object) {
    const std::scoped_lock guard(objects().lock);
    objects().byContext[context()] = object;
  }
  WeakSelf(const WeakSelf&) = delete;
  WeakSelf& operator=(const WeakSelf&) = delete;
  ~WeakSelf() {
    const std::scoped_lock guard(objects().lock);
    objects().byContext.erase(context());
  }

  /// What to give the sink. It is no address, so a late event never finds another object.
  void* context() const { return reinterpret_cast<void*>(serial_); }

  /// Empty once the object's last reference has gone.
  static CRefPtr<T> from(void* context) {
    const std::scoped_lock guard(objects().lock);
    const auto found = objects().byContext.find(context);
    const bool alive = found != objects().byContext.end() && found->second->tryAddRef();
    return CRefPtr<T>::adopt(alive ? found->second : nullptr);
  }

 private:
  struct Objects {
    std::mutex lock;
    std::unordered_map<void*, T*> byContext;
  };

  /// Never destroyed, since objects may be released while the process ends.
  static Objects& objects() {
    static auto& instance = *new Objects;
    return instance;
  }

  const intptr_t serial_ = newSerialNumber();
};

// An interface pointer that any thread may read or replace.
#pragma once

#include <algorithm>
#include <mutex>
#include <vector>

#include "base/util/scope_guard.h"
#include "platform/com/interface_ptr.h"

namespace assets {

template <class I>
class SharedRef {
 public:
  CInterfacePtr<I> get() const {
    const std::scoped_lock guard(lock_);
    return object_;
  }

  /// Answers the earlier object, which is thus released outside the lock.
  CInterfacePtr<I> set(CInterfacePtr<I> object) {
    const std::scoped_lock guard(lock_);
    std::swap(object_, object);
    return object;
  }

  /// Passes a query on. One that comes back here on its way is refused, so two objects may ask each other.
  HRESULT forward(const IID& iid, void** result) const {
    thread_local std::vector<const SharedRef*> asking;
    const auto object = get();
    if (!object || std::ranges::count(asking, this) != 0) return E_NOINTERFACE;
    asking.push_back(this);
    const ScopeGuard done([] { asking.pop_back(); });
    return object->QueryInterface(iid, result);
  }

 private:
  mutable std::mutex lock_;
  CInterfacePtr<I> object_;
};

}  // namespace assets

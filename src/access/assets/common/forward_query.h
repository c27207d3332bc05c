#pragma once

#include <algorithm>
#include <vector>

#include "base/util/scope_guard.h"
#include "platform/com/shared_ref.h"

namespace assets {

/// Passes a query on. One that comes back to `to` on its way is refused, so two objects may ask each other.
template <class I>
HRESULT forwardQuery(const SharedRef<I>& to, const IID& iid, void** result) {
  thread_local std::vector<const void*> asking;
  const auto object = to.get();
  if (!object || std::ranges::count(asking, &to) != 0) return E_NOINTERFACE;
  asking.push_back(&to);
  const ScopeGuard done([] { asking.pop_back(); });
  return object->QueryInterface(iid, result);
}

}  // namespace assets

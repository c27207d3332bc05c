#include "access/database/remote/part_cache.h"

#include <algorithm>

#include "access/notify/listening.h"
#include "base/error/error.h"
#include "platform/com/com_object.h"

/// Hears that a proxy has closed. The proxy holds it, so it holds neither the proxy nor the cache.
class PartCache::Watcher final : public ComObject<INotifyClosing> {
 public:
  Watcher(std::weak_ptr<PartCache> cache, IUnknown* proxy) : cache_(std::move(cache)), proxy_(proxy) {}

  HRESULT hasClosed() override {
    if (const auto cache = cache_.lock()) cache->remove(proxy_);
    return S_OK;
  }

 private:
  const std::weak_ptr<PartCache> cache_;
  IUnknown* const proxy_;
};

CInterfacePtr<IUnknown> PartCache::find(const CXString& name) const {
  const std::scoped_lock guard(lock_);
  const auto found = proxies_.find(name);
  return found == proxies_.end() ? nullptr : found->second;
}

void PartCache::put(const CXString& name, IUnknown* proxy) {
  {
    CInterfacePtr<IUnknown> replaced(proxy);  // Released outside the lock.
    const std::scoped_lock guard(lock_);
    std::swap(proxies_[name], replaced);
  }
  const ErrorSilencer someNeverClose;
  listening::start<INotifyClosing>(proxy, makeObject<Watcher>(weak_from_this(), proxy).get());
}

void PartCache::remove(const CXString& name) {
  decltype(proxies_)::node_type removed;  // Outlives the guard.
  const std::scoped_lock guard(lock_);
  removed = proxies_.extract(name);
}

void PartCache::remove(IUnknown* proxy) {
  decltype(proxies_)::node_type removed;  // Outlives the guard.
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(proxies_, proxy, [](const auto& entry) { return entry.second.get(); });
  if (found != proxies_.end()) removed = proxies_.extract(found);
}

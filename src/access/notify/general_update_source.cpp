#include "access/notify/general_update_source.h"

void CGeneralUpdateSource::declareNotification(const IID& iid) {
  const std::scoped_lock guard(lock_);
  listeners_.try_emplace(iid);
}

bool CGeneralUpdateSource::addListener(const IID& iid, IUnknown* listener) {
  CInterfacePtr<IUnknown> asked;
  const bool listens = listener && SUCCEEDED(listener->QueryInterface(iid, asked.outVoid()));

  std::unique_lock guard(lock_);
  const auto list = listeners_.find(iid);
  const bool declared = list != listeners_.end();
  if (declared && listens) {
    list->second.emplace_back(listener);
    return true;
  }
  guard.unlock();
  return fail(declared ? RemoteError::kNotAListener : RemoteError::kUnknownNotification);
}

bool CGeneralUpdateSource::removeListener(IUnknown* listener) {
  CInterfacePtr<IUnknown> removed;  // Outlives the guard.
  const std::scoped_lock guard(lock_);
  for (auto& [iid, list] : listeners_) {
    const auto found = std::ranges::find(list, listener, &CInterfacePtr<IUnknown>::get);
    if (found == list.end()) continue;
    removed = std::move(*found);
    list.erase(found);
    break;
  }
  return true;
}

CGeneralUpdateSource::Listeners CGeneralUpdateSource::getListeners(const IID& iid) const {
  const std::scoped_lock guard(lock_);
  const auto list = listeners_.find(iid);
  return list == listeners_.end() ? Listeners() : list->second;
}

int32_t CGeneralUpdateSource::getListenerCount() const {
  const std::scoped_lock guard(lock_);
  size_t total = 0;
  for (const auto& [iid, list] : listeners_) total += list.size();
  return static_cast<int32_t>(total);
}

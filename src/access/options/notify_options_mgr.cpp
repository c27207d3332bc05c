#include "access/options/notify_options_mgr.h"

#include <algorithm>

#include "access/access_error.h"

bool CNotifyOptionsMgr::addListener(const CXString& path, INotifyPrefsChanged* listener) {
  if (!listener) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  auto& list = listeners_[path];
  if (std::ranges::count(list, listener, &Listener::get) == 0) list.emplace_back(listener);
  return true;
}

bool CNotifyOptionsMgr::removeListener(const CXString& path, INotifyPrefsChanged* listener) {
  const Listener releasedAfterUnlock = listener;
  const std::scoped_lock guard(lock_);
  const auto entry = listeners_.find(path);
  return entry == listeners_.end() || std::erase(entry->second, listener) > 0;
}

void CNotifyOptionsMgr::removeListenerEverywhere(INotifyPrefsChanged* listener) {
  const Listener releasedAfterUnlock = listener;
  const std::scoped_lock guard(lock_);
  for (auto& [path, list] : listeners_) std::erase(list, listener);
}

void CNotifyOptionsMgr::notify(const CXString& changedPath, const CXString* registeredPath) {
  std::vector<std::pair<CXString, Listener>> calls;
  {
    const std::scoped_lock guard(lock_);
    for (const auto& [path, list] : listeners_) {
      if (!changedPath.startsWith(path) || (registeredPath && *registeredPath != path)) continue;
      for (const Listener& listener : list) calls.emplace_back(path, listener);
    }
  }
  for (const auto& [path, listener] : calls) listener->prefsChanged(changedPath, path);
}

bool CNotifyOptionsMgr::hasListeners(const CXString& path) {
  const std::scoped_lock guard(lock_);
  const auto entry = listeners_.find(path);
  return entry != listeners_.end() && !entry->second.empty();
}

bool CNotifyOptionsMgr::hasEntries() {
  const std::scoped_lock guard(lock_);
  return !listeners_.empty();
}

std::vector<CXString> CNotifyOptionsMgr::purgeEmpty() {
  const std::scoped_lock guard(lock_);
  std::vector<CXString> purged;
  for (const auto& [path, list] : listeners_) {
    if (list.empty()) purged.push_back(path);
  }
  for (const CXString& path : purged) listeners_.erase(path);
  return purged;
}

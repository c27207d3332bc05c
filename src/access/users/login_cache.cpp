#include "access/users/login_cache.h"

CXString LoginCache::folded(CXString text) {
  text.toUpper();
  return text;
}

LoginCache::Pointer LoginCache::findIn(const Users& users, const CXString& wanted) {
  const std::u16string key = folded(wanted).release();
  const std::scoped_lock guard(lock_);
  const auto found = users.find(key);
  return found == users.end() || found->second->isExpired() ? nullptr : found->second;
}

void LoginCache::put(const CXString& name, Pointer user, uint64_t changes) {
  const std::scoped_lock guard(lock_);
  if (changes != changes_) return;
  byKey_[folded(user->rights->userKey).release()] = user;
  byName_[folded(name).release()] = std::move(user);
}

template <class Condition>
void LoginCache::dropIf(const Condition& isMeant) {
  const std::scoped_lock guard(lock_);
  changes_.fetch_add(1, std::memory_order_release);
  for (auto* users : {&byName_, &byKey_}) {
    std::erase_if(*users, [&](const auto& entry) { return isMeant(*entry.second); });
  }
}

void LoginCache::dropRecord(int32_t recordID) {
  dropIf([=](const KnownUser& user) { return user.recordID == recordID || user.recordID == 0; });
}

void LoginCache::drop(const CXString& loginName) {
  const std::u16string name = folded(loginName).release();
  const std::scoped_lock guard(lock_);
  changes_.fetch_add(1, std::memory_order_release);
  const auto dropped = byName_.extract(name);
  if (dropped) byKey_.erase(folded(dropped.mapped()->rights->userKey).release());
}

void LoginCache::clear() {
  dropIf([](const KnownUser&) { return true; });
}

uint32_t LoginCache::endingsOf(int32_t recordID) {
  const std::scoped_lock guard(lock_);
  const auto found = endings_.find(recordID);
  return found == endings_.end() ? 0 : found->second;
}

void LoginCache::endConnectionsOf(int32_t recordID) {
  const std::scoped_lock guard(lock_);
  ++endings_[recordID];
}

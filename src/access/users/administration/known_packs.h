// Users, roles or fields as a client has last read or saved them. It sends all of one back to change a part, and what
// others have changed meanwhile must stay. Safe to call from any thread.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "base/pack/pack.h"
#include "services/users/cached_properties.h"

class KnownPacks {
 public:
  void put(const CXString& name, PackView pack) {
    const auto copy = std::make_shared<const Pack>(Pack::copyOf(pack));
    const std::scoped_lock guard(lock_);
    packs_[name] = copy;
  }

  void forget(const CXString& name) {
    const std::scoped_lock guard(lock_);
    packs_.erase(name);
  }

  /// Null for what the client has not read.
  std::shared_ptr<const Pack> find(const CXString& name) const {
    const std::scoped_lock guard(lock_);
    const auto found = packs_.find(name);
    return found == packs_.end() ? nullptr : found->second;
  }

 private:
  mutable std::mutex lock_;
  std::map<CXString, std::shared_ptr<const Pack>, CCachedProperties::IgnoringCase> packs_;
};

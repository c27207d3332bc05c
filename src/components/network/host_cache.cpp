#include "components/network/host_cache.h"

#include <algorithm>
#include <array>
#include <mutex>

namespace {

constexpr uint32_t kLifetime = 3600;
constexpr uint32_t kFailureLifetime = 20;

struct tHostCacheRec {
  HostAddress address = 0;
  CXString name;
  uint32_t expiry = 0;  ///< The last second in which the entry answers; 0 in a free one.
  HostOrigin origin = HostOrigin::kReverse;
};

std::mutex cacheLock;
std::array<tHostCacheRec, 24> cache;

template <class Test>
const tHostCacheRec* findValid(uint32_t now, Test matches) {
  const auto found =
      std::ranges::find_if(cache, [&](const auto& entry) { return now <= entry.expiry && matches(entry); });
  return found == cache.end() ? nullptr : &*found;
}

}  // namespace

void hostCacheStore(const CXString& name, HostAddress address, HostOrigin origin, uint32_t now) {
  const std::scoped_lock guard(cacheLock);
  for (tHostCacheRec& former : cache) {
    const bool isAnswered = origin == HostOrigin::kForward && former.origin == origin && former.name == name;
    if (isAnswered && former.address != address) former.expiry = 0;
  }
  auto entry = std::ranges::find_if(cache, [&](const auto& used) { return used.expiry && used.address == address; });
  if (entry == cache.end()) entry = std::ranges::min_element(cache, {}, &tHostCacheRec::expiry);
  *entry = {address, name, now + (origin == HostOrigin::kFailedReverse ? kFailureLifetime : kLifetime), origin};
}

bool hostCacheFindAddress(const CXString& name, HostAddress* address, uint32_t now) {
  const std::scoped_lock guard(cacheLock);
  const auto* found =
      findValid(now, [&](const auto& entry) { return entry.origin == HostOrigin::kForward && entry.name == name; });
  if (found) *address = found->address;
  return found;
}

bool hostCacheFindName(HostAddress address, CXString* name, uint32_t now) {
  const std::scoped_lock guard(cacheLock);
  const auto* found = findValid(now, [&](const auto& entry) { return entry.address == address; });
  if (found) *name = found->name;
  return found;
}

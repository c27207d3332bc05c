/*
 * Keeps the process's product record behind one atomic pointer. Setting the record stores a
 * terminated copy through `intern` and then swaps the pointer, while readers just load it. Since a
 * stored record is neither changed nor freed, a reference taken before a later setting still shows
 * the old values.
 */
#include "base/product/product_info.h"

#include <algorithm>
#include <atomic>
#include <forward_list>
#include <mutex>
#include <string>

#include "base/text/utf8.h"

namespace {

constexpr std::string_view kMakerKey = "HKEY_LOCAL_MACHINE\\Software\\Orvid\\";

constexpr ProductInfo kUnset;
constinit std::atomic<const ProductInfo*> current = &kUnset;

/// Every distinct record is kept for good, so readers need no lock. A program sets only a few.
const ProductInfo* intern(const ProductInfo& info) {
  static std::mutex mutex;
  // A forward list leaves its nodes in place when it grows, so addresses handed out earlier stay
  // good.
  static auto* records = new std::forward_list<ProductInfo>;
  const std::scoped_lock guard(mutex);
  const auto known = std::ranges::find(*records, info);
  return known != records->end() ? &*known : &records->emplace_front(info);
}

}  // namespace

bool updSetInfo(const ProductInfo& info) {
  ProductInfo terminated = info;
  // `name()` reads up to the first zero, so a caller's array that is full to the last byte must
  // lose that byte.
  terminated.keyName.back() = '\0';
  current = intern(terminated);
  return true;
}

const ProductInfo& productInfo() { return *current; }

void updGetInfo(const ProductInfo** info, bool* isSet) {
  const ProductInfo* record = current;
  if (info) *info = record;
  // Compares addresses, not contents: a record that was set with all fields empty still counts as
  // set, because `intern` gives it an address of its own.
  if (isSet) *isSet = record != &kUnset;
}

bool updGetProductHasUI() { return productInfo().hasUI; }

bool updGetRegistryPath(char* path, int32_t capacityBytes) {
  const std::string_view name = productInfo().name();
  if (name.empty() || capacityBytes <= 0) return false;
  text::copyTerminated(std::string(kMakerKey).append(name), path, capacityBytes);
  return true;
}

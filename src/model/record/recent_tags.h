// The asset tags of the records that were read last. A record that is only read leaves its tag here between reads, so
// whoever holds very many records does not hold the values of them all. Safe to call from any thread.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <utility>

#include "interfaces/catalog/asset_tag.h"
#include "platform/com/interface_ptr.h"

class RecentTags {
 public:
  /// Answers its place. `owner` is only compared, and must take the tag before it ends.
  uint32_t keep(const void* owner, CInterfacePtr<IAssetTag> tag) {
    Entry entry{owner, std::move(tag)};  // released after the lock, with what it held before
    const std::scoped_lock guard(lock_);
    const uint32_t place = next_++ % kPlaces;
    std::swap(entries_[place], entry);
    return place;
  }

  /// Null when another tag has its place by now.
  CInterfacePtr<IAssetTag> take(const void* owner, uint32_t place) {
    const std::scoped_lock guard(lock_);
    Entry& entry = entries_[place];
    return entry.owner == owner ? std::exchange(entry, {}).tag : nullptr;
  }

 private:
  static constexpr uint32_t kPlaces = 64;

  struct Entry {
    const void* owner = nullptr;
    CInterfacePtr<IAssetTag> tag;
  };

  std::mutex lock_;
  std::array<Entry, kPlaces> entries_;
  uint32_t next_ = 0;
};

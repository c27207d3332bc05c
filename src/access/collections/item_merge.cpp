#include "access/collections/item_merge.h"

#include <algorithm>
#include <unordered_set>

#include "base/error/error.h"

void ItemMerge::addSource(int32_t catalogID, std::vector<int32_t> recordIDs, SortKeyReader keys) {
  if (recordIDs.empty()) return;
  total_ += static_cast<int32_t>(recordIDs.size());
  sources_.push_back({catalogID, std::move(recordIDs), std::move(keys)});
}

bool ItemMerge::loadKey(Source& source) {
  while (!source.loaded && source.next < source.recordIDs.size()) {
    {
      const ErrorSilencer silence;
      source.loaded = source.keys.read(source.recordIDs[source.next], source.key);
    }
    if (source.loaded) break;
    if (!source.keys.isReachable()) return false;
    ++source.next;
    --total_;
    leftOut_ = true;
  }
  return true;
}

bool ItemMerge::takeNext() {
  // The last source has no rival, so its records need not be read.
  if (sources_.size() > 1) {
    if (!std::ranges::all_of(sources_, [this](Source& source) { return loadKey(source); })) return false;
    std::erase_if(sources_, [](const Source& source) { return source.next == source.recordIDs.size(); });
    if (sources_.empty()) return true;
  }
  const auto chosen = std::ranges::min_element(
      sources_, [&](const Source& left, const Source& right) { return sortsBefore(left.key, right.key, direction_); });
  items_.push_back({chosen->catalogID, chosen->recordIDs[chosen->next++]});
  chosen->loaded = false;
  if (chosen->next == chosen->recordIDs.size()) sources_.erase(chosen);
  return true;
}

void ItemMerge::applyTo(ItemList& list) {
  list.edit([&](ItemList::Items& current, uint64_t version) {
    if (version != itemVersion_ || hasMore() || leftOut_) {
      std::unordered_set<tRecordRec> unplaced(current.begin(), current.end());
      std::erase_if(items_, [&](const tRecordRec& item) { return unplaced.erase(item) == 0; });
      std::ranges::copy_if(current, std::back_inserter(items_),
                           [&](const tRecordRec& item) { return unplaced.contains(item); });
    }
    current = std::move(items_);
  });
}

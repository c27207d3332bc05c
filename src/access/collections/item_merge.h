// Merges the sorted records of several members into one list, an item at a time. Of equal records, those of the member
// that was added first come first. One thread uses a merge at a time.
#pragma once

#include "access/collections/sort_key_reader.h"
#include "services/values/item_list.h"

class ItemMerge {
 public:
  /// `itemVersion` is that of the list which the result is to replace.
  explicit ItemMerge(uint64_t itemVersion) : itemVersion_(itemVersion) {}

  void setDirection(SortDirection direction) { direction_ = direction; }
  void addSource(int32_t catalogID, std::vector<int32_t> recordIDs, SortKeyReader keys);

  int32_t total() const { return total_; }
  int32_t merged() const { return static_cast<int32_t>(items_.size()); }
  bool hasMore() const { return merged() < total_; }
  /// Records that have been deleted meanwhile are left out.
  bool takeNext();

  /// Items that have gone since the merge began stay away, and new ones follow at the end.
  void applyTo(ItemList& list);

 private:
  struct Source {
    int32_t catalogID;
    std::vector<int32_t> recordIDs;
    SortKeyReader keys;
    size_t next = 0;
    /// Of the next record.
    MergeKey key = {};
    bool loaded = false;
  };

  /// Makes the key of the source's next record known, if it has one. False when the catalog cannot be read.
  bool loadKey(Source& source);

  uint64_t itemVersion_;
  SortDirection direction_ = SortDirection::kAscending;
  /// Only those that have records left.
  std::vector<Source> sources_;
  ItemList::Items items_;
  int32_t total_ = 0;
  bool leftOut_ = false;
};

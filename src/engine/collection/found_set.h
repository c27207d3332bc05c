// A collection's records in their order. Positions are those that the user sees, whatever the direction.
// The collection's lock guards it. Failures are thrown.
#pragma once

#include "engine/collection/collection_sorting.h"
#include "engine/storage/temp_file.h"
#include "interfaces/database/collection.h"
#include "services/values/item_list.h"

namespace collection {

class FoundSet {
 public:
  FoundSet(ITableBrowsingPrivate* table, std::function<std::optional<BaseType>(int32_t field)> typeOf,
           CCollectionSorting::Observer observer);

  int32_t count() const;
  bool contains(int32_t id) const;
  /// Ascending.
  std::vector<int32_t> ids() const;
  bool holdsAllRecords() const { return source_.holdsAllRecords; }
  void setHoldsAllRecords(bool holdsAll);

  /// `ids` ascend. The order becomes theirs.
  void replace(std::span<const int32_t> ids, bool holdsAll);
  void copyFrom(FoundSet& other, bool holdsAll);

  SortMode mode() const;
  SortDirection direction() const { return direction_; }
  /// Also of a sort that has ended.
  int32_t sortField() const { return sortField_; }
  CCollectionSorting& sorting() { return sorting_; }
  void sortByField(int32_t field);
  void freezeOrder();
  void unsort();
  void setDirection(SortDirection direction) { direction_ = direction; }
  void fieldChanged(int32_t field);

  /// The range is cut to what exists.
  std::vector<int32_t> readIDsAt(int32_t first, int32_t wanted);
  /// -1 for a record that is not here.
  int32_t positionOf(int32_t id);

  /// These three answer the record's position or move. It is new for `add`, and known for the others.
  int32_t add(int32_t id);
  int32_t remove(int32_t id, IRecord* record);
  Move update(int32_t id, IRecord* before);
  /// For several at once, after others may have changed. The records keep their kind of order.
  void catchUp(std::span<const int32_t> gone, std::span<const int32_t> come);
  void moveInFreeOrder(int32_t from, int32_t to);

  /// Whether the order was made anew since the last call, so that the positions given meanwhile tell nothing.
  bool takeReordered() { return std::exchange(reordered_, false); }

 private:
  int32_t mirrored(int32_t position, int32_t total) const;
  /// Without regard to a sort by a field or to the direction.
  int32_t plainPositionOf(int32_t id) const;
  /// `move` when there is no sort by a field, else the record's move in that.
  Move follow(CFieldSorting::Change change, int32_t id, IRecord* before, Move move);
  void rebuildSort();

  CTempFile tempFile_;
  SortSource source_;
  CCollectionSorting sorting_;
  /// The free order, while it holds.
  std::unique_ptr<ItemList> frozen_;
  int32_t sortField_ = ICollection::kNoField;
  SortDirection direction_ = SortDirection::kAscending;
  bool reordered_ = false;
};

}  // namespace collection

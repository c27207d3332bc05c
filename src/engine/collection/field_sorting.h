// The order of a collection's records by one field: those with a value by value and ID, then the others by ID.
//
// The values are in the table's own index while the collection holds every record, and otherwise in a temporary one.
// The collection's lock guards it. Failures are thrown.
#pragma once

#include <functional>
#include <map>

#include "engine/collection/long_texts.h"
#include "engine/collection/sort_key.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/values/id_list.h"

namespace collection {

/// What a collection lends to its sortings.
struct SortSource {
  CInterfacePtr<ITableBrowsingPrivate> table;
  CTempFile& tempFile;
  std::function<std::optional<BaseType>(int32_t field)> typeOf;
  CInterfacePtr<IIDList> records;
  bool holdsAllRecords = false;
};

/// Where a record was and where it is now; -1 for nowhere.
struct Move {
  int32_t from = -1;
  int32_t to = -1;
};

class CFieldSorting {
 public:
  static constexpr double kNoTimeLimit = -1;

  /// Error 8049 for a field that has no index.
  CFieldSorting(const SortSource& source, int32_t field);

  int32_t field() const { return field_; }
  bool isSorted() const { return values_ && !build_ && queued_.empty(); }
  bool usesTableIndex() const { return values_ == tableIndex_; }
  bool stemsFrom(const ISortedIndex* index) const { return index == tableIndex_.get(); }
  bool isText() const { return kind_ == IndexKind::kString; }

  /// Forgets the order, which is at once ready again if the table's index covers the collection.
  void restart();
  /// Works towards `isSorted`.
  void build(double budgetSeconds);
  /// Makes the order anew, at once and in a temporary index.
  void rebuildPrivately();

  // For a sorted field. Reading an order that has lost step gives the wrong records.
  bool isInStep() const;
  void read(int32_t first, std::span<int32_t> ids) const;
  std::optional<int32_t> positionOf(int32_t id) const;

  /// The collection has gained, kept or lost a record, which the table had as `before` (null when it is new here).
  /// Nothing when the order turns out to have lost step.
  enum class Change { kAdded, kUpdated, kRemoved };
  std::optional<Move> follow(Change change, int32_t id, IRecord* before);
  /// The same for later, which leaves the field unsorted unless it uses the table's index.
  void defer(Change change, int32_t id, IRecord* before);

 private:
  using Key = std::optional<SortKey>;

  /// A walk over the table's index that takes the records it meets off `valueless_`.
  struct Build {
    int32_t position = 0;
    int32_t lastRecord = -1;
  };
  /// Where a record with queued changes still is in the index.
  struct Queued {
    bool listed;
    Key key;
  };

  void clear();
  /// Null for a field without texts.
  LongTexts* longTexts() const;
  /// For a record whose place there changes.
  void forgetTexts(int32_t id, const Key& before, const Key& now);
  bool shareTableIndex();
  void startBuild();
  void continueBuild(double budgetSeconds);
  bool applyQueued();

  Key currentKey(int32_t id) const;
  /// Dates have no sign but an index's keys do, so it begins with the dates from 2038 on, which belong at the end.
  int32_t lateDates() const;
  /// In the order of the values, which for dates is not that of the index.
  Place placeOf(int32_t id, const SortKey& key) const;
  std::optional<int32_t> find(int32_t id, const Key& key) const;
  void add(int32_t id, const Key& key);
  bool remove(int32_t id, const Key& key);
  std::optional<int32_t> formerPlaceInTableIndex(int32_t id, const Key& before, const Key& now) const;

  const SortSource& source_;
  const int32_t field_;
  bool holdsDates_ = false;
  bool holdsLists_ = false;
  IndexKind kind_ = IndexKind::kNone;
  CInterfacePtr<ISortedIndex> tableIndex_;
  CInterfacePtr<ISortedIndex> values_;
  CInterfacePtr<IIDList> valueless_;
  mutable std::unique_ptr<LongTexts> longTexts_;
  std::optional<Build> build_;
  std::map<int32_t, Queued> queued_;
};

}  // namespace collection

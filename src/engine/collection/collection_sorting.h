// The fields whose order a collection keeps ready. The one that it is sorted by follows every change at once; the
// others catch up in idle time. The collection's lock guards it. Failures are thrown.
#pragma once

#include <functional>
#include <memory>

#include "engine/collection/field_sorting.h"

namespace collection {

class CCollectionSorting {
 public:
  /// Told when a field's order has become ready, or has ceased to be.
  using Observer = std::function<void(int32_t field, bool sorted)>;

  CCollectionSorting(const SortSource& source, Observer observer);

  void enableSortFields(std::span<const int32_t> fields, bool exclusive);
  /// The current sort goes on even so.
  void removeSortField(int32_t field);
  /// In the order in which they were enabled.
  std::vector<int32_t> getSortFields();
  std::vector<int32_t> getSortedFields();

  /// Null when the collection is not sorted by a field.
  CFieldSorting* current() const { return current_.get(); }
  void sortBy(int32_t field);
  void clearCurrent() { current_.reset(); }
  /// For an order that has lost step.
  void rebuildCurrent();

  void refreshAfterFind();
  /// Before the collection and its table cease to hold the same records.
  void leaveTableIndexes();
  /// The record's move in the current sort; nothing without one, or when that had to be made anew.
  std::optional<Move> follow(CFieldSorting::Change change, int32_t id, IRecord* before);
  /// Takes up the field's index anew, or drops the field, current or not, when it has none any more.
  /// Answers whether the current sort has ended or been made anew.
  bool checkFieldSortable(int32_t field);

  bool keepsAnyOrder() const { return current_ || !fields_.empty(); }
  bool hasUnsortedFields() const;
  /// One short step; answers whether more are wanted.
  bool onIdle();

 private:
  struct Entry {
    std::shared_ptr<CFieldSorting> sorting;
    /// What the observer was last told.
    std::optional<bool> announced = {};
  };

  std::vector<Entry>::iterator find(int32_t field);
  void checkLanguage();
  void announceChanges();

  const SortSource& source_;
  const Observer observer_;
  std::vector<Entry> fields_;
  std::shared_ptr<CFieldSorting> current_;
  uint8_t language_;
};

}  // namespace collection

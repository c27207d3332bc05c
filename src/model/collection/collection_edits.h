// What people do to a saved collection: the records that they add, take out and put in order by hand. Searches, filters
// and sorting are none of these. Safe to call from any thread.
#pragma once

#include <functional>
#include <mutex>
#include <span>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

struct CollectionEdit {
  enum class Kind { kAdd, kRemove, kOrder, kMove };

  /// Added records join the end, once. Ordered ones share out the places that they have among the others. Moved ones go
  /// directly beside the one that they were put beside, and all others stay, whatever a search shows of them.
  void applyTo(std::vector<tRecordRec>& collection) const;

  Kind kind;
  std::vector<tRecordRec> records;
  /// Of `records`, which are then all that were shown, those that were moved beside another.
  std::vector<tRecordRec> moved = {};
  /// Whether they went behind that one, or before it.
  bool goneBehind = false;

 private:
  void moveIn(std::vector<tRecordRec>& collection) const;
};

class CollectionEdits {
 public:
  /// `onEdit` is called on the thread of each change.
  explicit CollectionEdits(std::function<void()> onEdit) : onEdit_(std::move(onEdit)) {}

  void note(CollectionEdit edit);
  bool areNone() const;
  /// In the order in which they were made.
  std::vector<CollectionEdit> take();

 private:
  const std::function<void()> onEdit_;
  mutable std::mutex lock_;
  std::vector<CollectionEdit> edits_;
};

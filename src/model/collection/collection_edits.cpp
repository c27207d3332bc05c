#include "model/collection/collection_edits.h"

#include <algorithm>
#include <unordered_set>

/// `present` are those of the records that belong to the collection, in its order.
std::vector<tRecordRec> CollectionEdit::orderAfterMove(std::vector<tRecordRec> present) const {
  const std::unordered_set<tRecordRec> held(present.begin(), present.end());
  const std::unordered_set<tRecordRec> gone(moved.begin(), moved.end());
  std::vector<tRecordRec> block;
  std::ranges::copy_if(records, std::back_inserter(block),
                       [&](const tRecordRec& record) { return gone.contains(record) && held.contains(record); });
  std::erase_if(present, [&](const tRecordRec& record) { return gone.contains(record); });

  // The one beside which they were put need not belong to the collection, but perhaps the next one does.
  const auto stays = [&](const tRecordRec& record) { return !gone.contains(record) && held.contains(record); };
  const auto first = std::ranges::find_if(records, [&](const tRecordRec& record) { return gone.contains(record); });
  const auto before = std::find_if(std::make_reverse_iterator(first), records.rend(), stays);
  const auto after = std::find_if(first, records.end(), stays);
  auto place = present.end();
  if (before != records.rend() && (goneBehind || after == records.end())) {
    place = std::next(std::ranges::find(present, *before));
  } else if (after != records.end()) {
    place = std::ranges::find(present, *after);
  }
  present.insert(place, block.begin(), block.end());
  return present;
}

void CollectionEdit::applyTo(std::vector<tRecordRec>& collection) const {
  if (kind == Kind::kAdd) {
    std::unordered_set<tRecordRec> held(collection.begin(), collection.end());
    std::ranges::copy_if(records, std::back_inserter(collection),
                         [&](const tRecordRec& record) { return held.insert(record).second; });
    return;
  }
  const std::unordered_set<tRecordRec> meant(records.begin(), records.end());
  const auto isMeant = [&](const tRecordRec& record) { return meant.contains(record); };
  if (kind == Kind::kRemove) {
    std::erase_if(collection, isMeant);
    return;
  }
  std::vector<tRecordRec> order;
  std::ranges::copy_if(collection, std::back_inserter(order), isMeant);
  if (kind == Kind::kMove) {
    order = orderAfterMove(std::move(order));
  } else {
    const std::unordered_set<tRecordRec> held(order.begin(), order.end());
    order.clear();
    std::ranges::copy_if(records, std::back_inserter(order),
                         [&](const tRecordRec& record) { return held.contains(record); });
  }
  auto next = order.begin();
  for (tRecordRec& place : collection) {
    if (isMeant(place)) place = *next++;
  }
}

void CollectionEdits::note(CollectionEdit edit) {
  if (edit.records.empty()) return;
  {
    const std::scoped_lock guard(lock_);
    edits_.push_back(std::move(edit));
  }
  onEdit_();
}

bool CollectionEdits::areNone() const {
  const std::scoped_lock guard(lock_);
  return edits_.empty();
}

std::vector<CollectionEdit> CollectionEdits::take() {
  const std::scoped_lock guard(lock_);
  return std::exchange(edits_, {});
}

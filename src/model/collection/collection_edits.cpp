#include "model/collection/collection_edits.h"

#include <algorithm>
#include <unordered_set>

void CollectionEdit::moveIn(std::vector<tRecordRec>& collection) const {
  const std::unordered_set<tRecordRec> held(collection.begin(), collection.end());
  const std::unordered_set<tRecordRec> dragged(moved.begin(), moved.end());
  const auto isHeld = [&](const tRecordRec& record) { return held.contains(record); };
  const auto isDragged = [&](const tRecordRec& record) { return dragged.contains(record); };
  const auto first = std::ranges::find_if(records, isDragged);
  const auto last = std::find_if_not(first, records.end(), isDragged);
  std::vector<tRecordRec> block;
  std::copy_if(first, last, std::back_inserter(block), isHeld);

  // The one beside which they were put need not belong to the collection, but perhaps the next one does.
  const auto nearest = std::make_reverse_iterator(first);
  const auto before = std::find_if(nearest, records.rend(), isHeld);
  const auto after = std::find_if(last, records.end(), isHeld);
  const bool hasBefore = before != records.rend();
  const bool hasAfter = after != records.end();
  if (block.empty() || (!hasBefore && !hasAfter)) return;
  if (goneBehind ? before != nearest : after != last) {
    std::vector<tRecordRec> row = block;
    if (hasBefore) row.insert(row.begin(), *before);
    if (hasAfter) row.push_back(*after);
    auto next = row.begin();
    for (const tRecordRec& record : collection) {
      if (record == *next && ++next == row.end()) return;  // They have only passed others.
    }
  }
  const bool isBehind = hasBefore && (goneBehind || !hasAfter);
  const tRecordRec neighbour = isBehind ? *before : *after;
  const std::unordered_set<tRecordRec> leaving(block.begin(), block.end());
  std::erase_if(collection, [&](const tRecordRec& record) { return leaving.contains(record); });
  collection.insert(std::ranges::find(collection, neighbour) + (isBehind ? 1 : 0), block.begin(), block.end());
}

void CollectionEdit::applyTo(std::vector<tRecordRec>& collection) const {
  if (kind == Kind::kAdd) {
    std::unordered_set<tRecordRec> held(collection.begin(), collection.end());
    std::ranges::copy_if(records, std::back_inserter(collection),
                         [&](const tRecordRec& record) { return held.insert(record).second; });
    return;
  }
  if (kind == Kind::kMove) return moveIn(collection);
  const std::unordered_set<tRecordRec> meant(records.begin(), records.end());
  const auto isMeant = [&](const tRecordRec& record) { return meant.contains(record); };
  if (kind == Kind::kRemove) {
    std::erase_if(collection, isMeant);
    return;
  }
  const std::unordered_set<tRecordRec> held(collection.begin(), collection.end());
  std::vector<tRecordRec> order;
  std::ranges::copy_if(records, std::back_inserter(order),
                       [&](const tRecordRec& record) { return held.contains(record); });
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

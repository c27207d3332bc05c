#include "model/collection/collection_edits.h"

#include <algorithm>
#include <unordered_set>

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
  std::unordered_set<tRecordRec> held;
  std::ranges::copy_if(collection, std::inserter(held, held.end()), isMeant);
  auto next = records.begin();
  for (tRecordRec& place : collection) {
    if (!isMeant(place)) continue;
    next = std::ranges::find_if(next, records.end(), [&](const tRecordRec& record) { return held.contains(record); });
    place = *next++;
  }
}

void CollectionEdits::note(CollectionEdit::Kind kind, std::vector<tRecordRec> records) {
  if (records.empty()) return;
  {
    const std::scoped_lock guard(lock_);
    edits_.push_back({kind, std::move(records)});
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

#include "apps/folionix/records/shown_record_cache.h"

const ShownRecord* ShownRecordCache::find(const tRecordRec& record) {
  const auto found = index_.find(keyOf(record));
  if (found == index_.end()) return nullptr;
  entries_.splice(entries_.begin(), entries_, found->second);
  return &found->second->shown;
}

const ShownRecord& ShownRecordCache::add(const tRecordRec& record, ShownRecord shown) {
  forget(record);
  bytes_ += shown.byteCount();
  while (bytes_ > budget_ && !entries_.empty()) forget(entries_.back().record);
  entries_.push_front({record, std::move(shown)});
  index_.emplace(keyOf(record), entries_.begin());
  return entries_.front().shown;
}

void ShownRecordCache::forget(const tRecordRec& record) {
  const auto node = index_.extract(keyOf(record));
  if (!node) return;
  bytes_ -= node.mapped()->shown.byteCount();
  entries_.erase(node.mapped());
}

// The records that were drawn last, up to a number of bytes. Main thread only.
#pragma once

#include <list>
#include <map>

#include "apps/folionix/records/shown_record.h"

class ShownRecordCache {
 public:
  static constexpr size_t kDefaultBudget = 64 << 20;

  explicit ShownRecordCache(size_t budget = kDefaultBudget) : budget_(budget) {}

  /// What these two answer is valid until the cache is next changed. The newest record is kept whatever its size.
  const ShownRecord* find(const tRecordRec& record);
  const ShownRecord& add(const tRecordRec& record, ShownRecord shown);
  void forget(const tRecordRec& record);
  void clear() { *this = ShownRecordCache(budget_); }

  size_t size() const { return entries_.size(); }

 private:
  struct Entry {
    tRecordRec record;
    ShownRecord shown;
  };
  using Key = std::pair<int32_t, int32_t>;

  static Key keyOf(const tRecordRec& record) { return {record.catalogID, record.recordID}; }

  size_t budget_;
  size_t bytes_ = 0;
  /// The one used last comes first.
  std::list<Entry> entries_;
  std::map<Key, std::list<Entry>::iterator> index_;
};

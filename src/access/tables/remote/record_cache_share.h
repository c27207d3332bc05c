// A proxy's share of the cache of records. Safe to call from any thread.
#pragma once

#include <mutex>

#include "base/text/cxstring.h"
#include "interfaces/database/record_cache.h"
#include "platform/com/interface_ptr.h"

class RecordCacheShare {
 public:
  ~RecordCacheShare() { attach(nullptr, {}, nullptr); }

  /// Leaves an earlier cache first. `cache` may be null.
  HRESULT attach(IDatabase* database, const CXString& tableName, IRecordCache* cache);
  bool isAttached() const;

  /// Changes with each record that is taken out.
  uint32_t removals() const;
  /// Keeps a copy, unless a record has been taken out since then.
  void store(IRecord* record, uint32_t removalsBefore);
  void remove(int32_t recordID);

 private:
  mutable std::mutex lock_;
  CInterfacePtr<IRecordCache> cache_;
  int64_t key_ = 0;
  uint32_t removals_ = 0;
};

#include "access/tables/remote/record_cache_share.h"

#include <utility>

#include "access/remote/remote_error.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"

HRESULT RecordCacheShare::attach(IDatabase* database, const CXString& tableName, IRecordCache* cache) {
  const auto keys = queryInterface<IRecordCacheKeyGen>(cache);
  if (cache && !keys) return fail(RemoteError::kMissingInterface);
  int64_t key = 0;
  if (keys && FAILED(keys->acquireKey(queryInterface<IUnknown>(database).get(), tableName, &key))) return E_FAIL;

  CInterfacePtr<IRecordCache> earlier(cache);
  {
    const std::scoped_lock guard(lock_);
    std::swap(cache_, earlier);
    std::swap(key_, key);
  }
  return earlier ? earlier.as<IRecordCacheKeyGen>()->releaseKey(key) : S_OK;
}

bool RecordCacheShare::isAttached() const {
  const std::scoped_lock guard(lock_);
  return cache_ != nullptr;
}

uint32_t RecordCacheShare::removals() const {
  const std::scoped_lock guard(lock_);
  return removals_;
}

void RecordCacheShare::store(IRecord* record, uint32_t removalsBefore) {
  int32_t id = 0;
  CInterfacePtr<IPack> values;
  const auto copy = newRecord();
  if (!copy || FAILED(record->getRecordID(&id)) || FAILED(record->saveRecordToPack(values.out())) ||
      FAILED(copy->loadRecordFromPack(values)) || FAILED(copy->setRecordID(id))) {
    return;
  }
  const std::scoped_lock guard(lock_);
  if (cache_ && removals_ == removalsBefore) cache_->storeRecord(copy, key_);
}

void RecordCacheShare::remove(int32_t recordID) {
  const std::scoped_lock guard(lock_);
  ++removals_;
  if (cache_) cache_->removeRecord(recordID, key_);
}

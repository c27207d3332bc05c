#include "access/collections/record_cache.h"

#include <algorithm>
#include <limits>

#include "access/access_error.h"
#include "access/collections/prefetch_request.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"

IRecord* CRecordCache::find(const Name& name) const {
  const auto found = byName_.find(name);
  return found == byName_.end() ? nullptr : found->second->record.get();
}

void CRecordCache::drop(Entries::iterator entry) {
  memoryInUse_ -= entry->size;
  byName_.erase(entry->name);
  oldestFirst_.erase(entry);
}

void CRecordCache::trim() {
  while (memoryInUse_ > capacity_) drop(oldestFirst_.begin());
}

HRESULT CRecordCache::setCapacity(uint32_t bytes) {
  const std::scoped_lock guard(lock_);
  capacity_ = bytes;
  trim();
  return S_OK;
}

HRESULT CRecordCache::getCapacity(uint32_t* bytes) {
  if (!bytes) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  *bytes = capacity_;
  return S_OK;
}

HRESULT CRecordCache::getMemoryInUse(uint32_t* bytes) {
  if (!bytes) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  *bytes = static_cast<uint32_t>(memoryInUse_);
  return S_OK;
}

HRESULT CRecordCache::lookupRecord(int32_t recordID, int64_t key, IIDList* fieldIDs, IRecord** record) {
  if (!fieldIDs || !record) return fail(AccessError::kBadArgument);
  *record = nullptr;
  const std::scoped_lock guard(lock_);
  const CInterfacePtr<IRecord> cached = find({key, recordID});
  if (!cached) return S_OK;

  CPrefetchRequest lacking;
  if (FAILED(lacking.addRecord(cached, fieldIDs, true))) return E_FAIL;
  return lacking.getFieldCount() == 0 ? cached.handOut(record) : S_OK;
}

HRESULT CRecordCache::storeRecord(IRecord* record, int64_t key) {
  if (!record) return fail(AccessError::kBadArgument);
  Name name{key, 0};
  if (FAILED(record->getRecordID(&name.second))) return E_FAIL;

  const std::scoped_lock guard(lock_);
  const auto [place, isNew] = byName_.try_emplace(name);
  if (isNew) place->second = oldestFirst_.insert(oldestFirst_.end(), {name, record});
  Entry& entry = *place->second;

  int32_t size = 0;
  if ((entry.record != record && FAILED(entry.record->mergeRecord(record))) ||
      FAILED(entry.record->getMemorySize(&size))) {
    drop(place->second);
    return E_FAIL;
  }
  memoryInUse_ = memoryInUse_ - entry.size + size;
  entry.size = size;
  trim();
  return S_OK;
}

HRESULT CRecordCache::removeRecord(int32_t recordID, int64_t key) {
  const std::scoped_lock guard(lock_);
  if (const auto found = byName_.find({key, recordID}); found != byName_.end()) drop(found->second);
  return S_OK;
}

HRESULT CRecordCache::fillPrefetchRequest(int64_t key, IIDList* recordIDs, int32_t requestedIndex, IIDList* fieldIDs,
                                          CPrefetchRequest* request) {
  if (!recordIDs || !fieldIDs || !request) return fail(AccessError::kBadArgument);
  const auto ids = id_lists::read(recordIDs);
  const auto blank = newRecord();
  if (!ids || !blank) return E_FAIL;
  const auto count = static_cast<int32_t>(ids->size());
  if (FAILED(request->reset(count, id_lists::count(fieldIDs)))) return E_FAIL;

  const std::scoped_lock guard(lock_);
  for (int32_t i = 0; i < count; ++i) {
    IRecord* cached = find({key, (*ids)[i]});
    blank->setRecordID((*ids)[i]);
    if (FAILED(request->addRecord(cached ? cached : blank.get(), fieldIDs, i == requestedIndex))) return E_FAIL;
  }
  return S_OK;
}

HRESULT CRecordCache::acquireKey(const void* owner, const CXString& tableName, int64_t* key) {
  if (!owner || !key) return fail(AccessError::kBadArgument);
  const std::scoped_lock guard(lock_);
  auto slot = std::ranges::find_if(
      keys_, [&](const KeySlot& used) { return used.owner == owner && used.tableName == tableName; });
  if (slot == keys_.end()) slot = std::ranges::find(keys_, 0u, &KeySlot::uses);
  if (slot == keys_.end()) slot = keys_.emplace(keys_.end());
  *slot = {owner, tableName, slot->uses + 1};
  *key = slot - keys_.begin();
  return S_OK;
}

HRESULT CRecordCache::releaseKey(int64_t key) {
  const std::scoped_lock guard(lock_);
  if (key < 0 || key >= std::ssize(keys_) || keys_[key].uses == 0) return fail(AccessError::kBadArgument);
  if (--keys_[key].uses > 0) return S_OK;

  keys_[key] = {};
  auto next = byName_.lower_bound({key, std::numeric_limits<int32_t>::min()});
  while (next != byName_.end() && next->first.first == key) drop((next++)->second);
  return S_OK;
}

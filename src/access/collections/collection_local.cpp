// The count, the cursor and the window of IDs.
#include "access/collections/collection_local.h"

#include <array>

#include "base/error/error_state.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"

// The kind's spelling is that of existing settings.
CCollectionLocal::CCollectionLocal() : CGDBObject("CollectionLoacl") {
  for (const IID& iid : {INotifyClosing::kIID, INotifyCollectionRecords::kIID, INotifyDBCategories::kIID,
                         INotifyCollectionSorting::kIID}) {
    listeners_.declareNotification(iid);
  }
}

void CCollectionLocal::dropIDCache() {
  const std::scoped_lock guard(lock_);
  ++generation_;
  idCache_.clear();
  position_ = kUnknown;
}

void CCollectionLocal::dropContent(int32_t count) {
  const std::scoped_lock guard(lock_);
  ++generation_;
  idCache_.clear();
  position_ = kUnknown;
  count_ = count;
  if (count != kUnknown) idCache_.setTotalCount(count);
}

uint64_t CCollectionLocal::generation() const {
  const std::scoped_lock guard(lock_);
  return generation_;
}

void CCollectionLocal::keepCount(uint64_t asked, int32_t count) {
  const std::scoped_lock guard(lock_);
  if (asked != generation_) return;
  count_ = count;
  idCache_.setTotalCount(count);
}

HRESULT CCollectionLocal::afterReordering(HRESULT result) {
  dropIDCache();
  return result;
}

HRESULT CCollectionLocal::afterChanging(HRESULT result) {
  dropContent();
  return result;
}

// ---- Finding, counting and sorting

HRESULT CCollectionLocal::findAllInMasterCategory(const CXString* masterCategory) {
  dropContent();
  return doFindAll(masterCategory);
}

HRESULT CCollectionLocal::findByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  dropContent();
  if (FAILED(doFindByQuery(query, masterCategory))) return E_FAIL;
  const ErrorSilencer silence;
  syncPosition();
  return S_OK;
}

HRESULT CCollectionLocal::narrowByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  dropContent();
  return doNarrowByQuery(query, masterCategory);
}

HRESULT CCollectionLocal::extendByQueryInMasterCategory(IQuery* query, const CXString* masterCategory) {
  dropContent();
  return doExtendByQuery(query, masterCategory);
}

HRESULT CCollectionLocal::getCount(int32_t* count) {
  std::unique_lock guard(lock_);
  int32_t known = count_;
  if (known == kUnknown) {
    const uint64_t asked = generation_;
    guard.unlock();
    if (FAILED(doGetCount(&known))) return E_FAIL;
    guard.lock();
    if (asked == generation_) count_ = known;
    if (count_ == known || count_ == kUnknown) idCache_.setTotalCount(known);
  }
  if (count) *count = known;
  return S_OK;
}

HRESULT CCollectionLocal::enableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) {
  return doEnableSorting(fieldIDs, count, exclusive);
}

HRESULT CCollectionLocal::disableSorting(const int32_t* fieldIDs, int32_t count) {
  return doDisableSorting(fieldIDs, count);
}

HRESULT CCollectionLocal::getSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted,
                                           int32_t* sortedCount) {
  return doGetSortingFields(enabled, enabledCount, sorted, sortedCount);
}

HRESULT CCollectionLocal::getSorting(SortMode* mode, int32_t* fieldID, SortDirection* direction) {
  return doGetSortState(mode, fieldID, direction);
}

// ---- The cursor

void CCollectionLocal::moveCursor(int32_t position) {
  position_ = position;
  positionDirty_ = true;
}

HRESULT CCollectionLocal::syncPosition() {
  int32_t count = 0;
  if (FAILED(getCount(&count))) return E_FAIL;

  int32_t position = position_;
  const bool dirty = positionDirty_.exchange(false);
  HRESULT result = S_OK;
  if (position < 0 || position >= count) {
    result = doGetCurrentPosition(&position);
  } else if (dirty) {
    result = doSetCurrentPosition(position);
  }
  position_ = SUCCEEDED(result) ? position : kUnknown;
  return result;
}

HRESULT CCollectionLocal::getPosition(int32_t* position) {
  if (!position) return fail(AccessError::kBadArgument);
  if (FAILED(syncPosition())) return E_FAIL;
  *position = position_;
  return S_OK;
}

HRESULT CCollectionLocal::setPosition(int32_t position) {
  int32_t count = 0;
  if (FAILED(getCount(&count))) return E_FAIL;
  if (position >= 0 && position < count) {
    moveCursor(position);
    return S_OK;
  }
  if (FAILED(doSetCurrentPosition(position))) return E_FAIL;
  position_ = position;
  return S_OK;
}

// ---- Reading

HRESULT CCollectionLocal::fillIDWindow(int32_t position) {
  std::unique_lock guard(lock_);
  const uint64_t asked = generation_;
  idCache_.setRequestedIndex(position);
  const auto range = idCache_.chooseWindow();
  if (!range) return S_OK;
  guard.unlock();

  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(doGetRecordIDs(range->first, range->count, list.out()))) return E_FAIL;
  const auto ids = id_lists::read(list);
  if (!ids) return E_FAIL;

  guard.lock();
  if (asked == generation_) idCache_.storeWindow(range->first, *ids);
  return S_OK;
}

HRESULT CCollectionLocal::findIDAt(int32_t position, int32_t* id) {
  const HRESULT cached = idCache_.lookupID(position, id);
  if (cached != S_FALSE) return cached;
  moveCursor(position);
  return SUCCEEDED(fillIDWindow(position)) ? idCache_.lookupID(position, id) : E_FAIL;
}

HRESULT CCollectionLocal::stepAndRead(int32_t step, IIDList* fields, IRecord** record) {
  return SUCCEEDED(syncPosition()) ? readRecordAt(position_ + step, fields, record) : E_FAIL;
}

HRESULT CCollectionLocal::readRecordAt(int32_t position, IIDList* fields, IRecord** record) {
  if (!fields || !record || position < 0) return fail(AccessError::kBadArgument);
  *record = nullptr;
  moveCursor(position);

  CInterfacePtr<IUnsortedIDList> ids;
  if (FAILED(getRecordIDs(position, 1, ids.out()))) return E_FAIL;
  if (id_lists::count(ids) == 0) return fail(RemoteError::kPastTheEnd);
  return getRecord(id_lists::at(ids, 0).value_or(kUnknown), fields, record);
}

HRESULT CCollectionLocal::getRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) {
  if (!ids || start < 0 || count < 0) return fail(AccessError::kBadArgument);
  // Several are one answer. Others could change the collection between two of them, and then one record would be here
  // twice and another one not at all.
  if (count > 1) return doGetRecordIDs(start, count, ids);
  int32_t total = 0;
  if (FAILED(getCount(&total))) return E_FAIL;
  if (count == 0 || start >= total) return newUnsortedIDList().handOut(ids);

  int32_t id = 0;
  {
    const ErrorSilencer silence;
    if (findIDAt(start, &id) == S_OK) return newUnsortedIDList(std::array{id}).handOut(ids);
  }
  return doGetRecordIDs(start, 1, ids);
}

HRESULT CCollectionLocal::getRecord(int32_t recordID, IIDList* fields, IRecord** record) {
  if (!record) return fail(AccessError::kBadArgument);
  HRESULT result = E_FAIL;
  const SavedError failure = SavedError::of([&] { result = doGetRecord(recordID, fields, record); });
  if (meansNoSuchRecord(failure.code()) && engine()) {
    const ErrorSilencer silence;
    removeRecords(&recordID, 1, nullptr);
  }
  failure.report();
  return result;
}

HRESULT CCollectionLocal::visitRecords(std::span<const int32_t> ids, const Visitor& visit, int32_t* visited) {
  *visited = 0;
  const auto records = engine().as<IStoredRecords>();
  return records ? records->visitRecords(ids, visit, visited) : fail(RemoteError::kNotOffered);
}

HRESULT CCollectionLocal::getRecords(std::span<const int32_t> ids, IIDList* fields, int64_t sizeLimit,
                                     std::vector<CInterfacePtr<IRecord>>* records) {
  records->clear();
  const auto stored = engine().as<IStoredRecords>();
  return stored ? stored->getRecords(ids, fields, sizeLimit, records) : fail(RemoteError::kNotOffered);
}

HRESULT CCollectionLocal::getRecordPositions(std::span<const int32_t> ids, std::vector<int32_t>* positions) {
  const auto records = engine().as<IRecordPositions>();
  return records ? records->getRecordPositions(ids, positions) : fail(RemoteError::kNotOffered);
}

HRESULT CCollectionLocal::containsRecord(int32_t recordID, bool* found) {
  if (!found) return fail(AccessError::kBadArgument);
  *found = idCache_.containsID(recordID);
  return *found ? S_OK : doContainsRecord(recordID, found);
}

HRESULT CCollectionLocal::newRecordBrowser(IIDList*, IIDList*, IRecordBrowser**) {
  return fail(RemoteError::kNotOffered);
}

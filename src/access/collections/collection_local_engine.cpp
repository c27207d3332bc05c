// Everything that reaches the engine's collection.
#include "access/collections/collection_local.h"
#include "access/collections/prefetch_request.h"
#include "access/notify/listening.h"
#include "base/containers/interface_list.h"
#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"

CInterfacePtr<ICollection> CCollectionLocal::engine() const {
  const std::scoped_lock guard(lock_);
  return engine_;
}

template <class... Parameters, class... Arguments>
HRESULT CCollectionLocal::callEngine(HRESULT (ICollection::*method)(Parameters...), Arguments... arguments) const {
  const auto collection = engine();
  if (!collection) return fail(AccessError::kNoTarget);
  return (collection.get()->*method)(arguments...);
}

CInterfacePtr<ICollection2> CCollectionLocal::engineFor(const CXString* masterCategory) const {
  return masterCategory ? engine().as<ICollection2>() : nullptr;
}

HRESULT CCollectionLocal::setBaseObject(IUnknown* object) {
  if (!object) return fail(AccessError::kNullResult);
  auto collection = queryInterface<ICollection>(object);
  if (!collection) {
    reportError(RemoteError::kMissingInterface);
    return E_NOINTERFACE;
  }
  {
    const std::scoped_lock guard(lock_);
    std::swap(engine_, collection);
  }
  dropContent();
  return startNotifications();
}

HRESULT CCollectionLocal::startNotifications() {
  const auto source = engine().as<IUpdateSource>();
  if (!source) return fail(RemoteError::kMissingInterface);
  return toResult(
      listening::start<INotifyClosing, INotifyCollectionRecords, INotifyDBCategories, INotifyCollectionSorting>(source,
                                                                                                                this));
}

HRESULT CCollectionLocal::stopNotifications() {
  const auto source = engine().as<IUpdateSource>();
  if (!source) return fail(RemoteError::kMissingInterface);
  listening::stop<INotifyClosing, INotifyCollectionRecords, INotifyDBCategories, INotifyCollectionSorting>(source,
                                                                                                           this);
  return S_OK;
}

HRESULT CCollectionLocal::close() {
  if (engine()) stopNotifications();
  return afterChanging(callEngine(&ICollection::close));
}

HRESULT CCollectionLocal::doPrefetchRecords(const CPrefetchRequest& request, CInterfaceList* records) {
  CInterfacePtr<IIDList> recordIDs;
  CInterfacePtr<IIDList> fieldIDs;
  CInterfacePtr<IRecordBrowser> browser;
  if (!records) return fail(AccessError::kBadArgument);
  if (FAILED(request.copyRecordIDs(recordIDs.out())) || FAILED(request.copyFieldIDs(fieldIDs.out())) ||
      FAILED(callEngine(&ICollection::newRecordBrowser, recordIDs.get(), fieldIDs.get(), browser.out()))) {
    return E_FAIL;
  }

  for (auto browse = &IRecordBrowser::browseFirst;; browse = &IRecordBrowser::browseNext) {
    CInterfacePtr<IRecord> record;
    const SavedError end = SavedError::of([&] { (browser.get()->*browse)(record.out()); });
    if (meansNoSuchRecord(end.code())) return S_OK;
    if (record) records->append(record);
  }
}

// ---- Finds

HRESULT CCollectionLocal::doFindAll(const CXString* masterCategory) {
  const auto limited = engineFor(masterCategory);
  return limited ? limited->findAllInMasterCategory(masterCategory) : callEngine(&ICollection::findAll);
}

HRESULT CCollectionLocal::doFindByQuery(IQuery* query, const CXString* masterCategory) {
  const auto limited = engineFor(masterCategory);
  return limited ? limited->findByQueryInMasterCategory(query, masterCategory)
                 : callEngine(&ICollection::findByQuery, query);
}

HRESULT CCollectionLocal::doNarrowByQuery(IQuery* query, const CXString* masterCategory) {
  const auto limited = engineFor(masterCategory);
  return limited ? limited->narrowByQueryInMasterCategory(query, masterCategory)
                 : callEngine(&ICollection::narrowByQuery, query);
}

HRESULT CCollectionLocal::doExtendByQuery(IQuery* query, const CXString* masterCategory) {
  const auto limited = engineFor(masterCategory);
  return limited ? limited->extendByQueryInMasterCategory(query, masterCategory)
                 : callEngine(&ICollection::extendByQuery, query);
}

// ---- Questions and order

HRESULT CCollectionLocal::doGetCount(int32_t* count) { return callEngine(&ICollection::getCount, count); }

HRESULT CCollectionLocal::doEnableSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) {
  return callEngine(&ICollection::enableSorting, fieldIDs, count, exclusive);
}

HRESULT CCollectionLocal::doDisableSorting(const int32_t* fieldIDs, int32_t count) {
  return callEngine(&ICollection::disableSorting, fieldIDs, count);
}

HRESULT CCollectionLocal::doGetSortingFields(int32_t* enabled, int32_t* enabledCount, int32_t* sorted,
                                             int32_t* sortedCount) {
  return callEngine(&ICollection::getSortingFields, enabled, enabledCount, sorted, sortedCount);
}

HRESULT CCollectionLocal::doSortByField(int32_t fieldID) { return callEngine(&ICollection::sortByField, fieldID); }

HRESULT CCollectionLocal::doSetSortDirection(SortDirection direction) {
  return callEngine(&ICollection::setSortDirection, direction);
}

HRESULT CCollectionLocal::doUnsort() { return callEngine(&ICollection::unsort); }

HRESULT CCollectionLocal::doFreezeSortOrder() { return callEngine(&ICollection::freezeOrder); }

HRESULT CCollectionLocal::doGetSortState(SortMode* mode, int32_t* fieldID, SortDirection* direction) {
  return callEngine(&ICollection::getSorting, mode, fieldID, direction);
}

HRESULT CCollectionLocal::doGetCurrentPosition(int32_t* position) {
  return callEngine(&ICollection::getPosition, position);
}

HRESULT CCollectionLocal::doSetCurrentPosition(int32_t position) {
  return callEngine(&ICollection::setPosition, position);
}

HRESULT CCollectionLocal::doGetRecord(int32_t recordID, IIDList* fields, IRecord** record) {
  return callEngine(&ICollection::getRecord, recordID, fields, record);
}

HRESULT CCollectionLocal::doContainsRecord(int32_t recordID, bool* found) {
  return callEngine(&ICollection::containsRecord, recordID, found);
}

HRESULT CCollectionLocal::doGetRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) {
  return callEngine(&ICollection::getRecordIDs, start, count, ids);
}

HRESULT CCollectionLocal::getTableName(CXString* name) { return callEngine(&ICollection::getTableName, name); }

HRESULT CCollectionLocal::getRecordPosition(int32_t recordID, int32_t* position, bool* found) {
  return callEngine(&ICollection::getRecordPosition, recordID, position, found);
}

HRESULT CCollectionLocal::moveRecord(int32_t fromPosition, int32_t toPosition) {
  return callEngine(&ICollection::moveRecord, fromPosition, toPosition);
}

HRESULT CCollectionLocal::moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) {
  return callEngine(&ICollection::moveRecordByID, recordID, toPosition, fromPosition);
}

HRESULT CCollectionLocal::clone(ICollection** collection) { return callEngine(&ICollection::clone, collection); }

// ---- Adding and removing

HRESULT CCollectionLocal::addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) {
  return addRecordsWithProgress(ids, count, addedCount, nullptr);
}

HRESULT CCollectionLocal::addRecord(int32_t recordID, int32_t* position, bool* added) {
  return afterChanging(callEngine(&ICollection::addRecord, recordID, position, added));
}

HRESULT CCollectionLocal::addRecordsWithProgress(const int32_t* ids, int32_t count, int32_t* addedCount,
                                                 IProgress* progress) {
  return afterChanging(callEngine(&ICollection::addRecordsWithProgress, ids, count, addedCount, progress));
}

HRESULT CCollectionLocal::removeRecords(const int32_t* ids, int32_t count, int32_t* removedCount) {
  return afterChanging(callEngine(&ICollection::removeRecords, ids, count, removedCount));
}

HRESULT CCollectionLocal::removeRecordsAt(int32_t start, int32_t count, int32_t* removedCount) {
  return afterChanging(callEngine(&ICollection::removeRecordsAt, start, count, removedCount));
}

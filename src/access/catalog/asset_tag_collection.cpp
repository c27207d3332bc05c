#include "access/catalog/asset_tag_collection.h"

#include "access/catalog/asset_tag.h"
#include "access/catalog/catalog_object_error.h"
#include "access/notify/listening.h"
#include "base/com/registry.h"
#include "base/values/id_list_access.h"
#include "interfaces/database/stored_records.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/progress.h"
#include "platform/com/answer.h"

HRESULT CAssetTagCollection::create(ICollection* records, ICatalog* catalog, const BoundDatabase& binding,
                                    IAssetTagCollection** collection) {
  const auto cached = binding.withCaches(records, table_name::kAssetRecords);
  if (!cached) return E_FAIL;
  const auto made = makeObject<CAssetTagCollection>();
  if (made->initialize(cached, catalog, binding)) return made.handOut(collection);
  made->close();
  return E_FAIL;
}

bool CAssetTagCollection::initialize(ICollection* records, ICatalog* catalog, const BoundDatabase& binding) {
  if (!allGiven(records, binding.database)) return false;
  catalog_ = catalog;
  binding_ = binding;
  records_ = records;
  fields_ = binding.records.as<IFieldProperties>();

  int32_t count = 0;
  return listening::start<INotifyCollectionRecords, INotifyCollectionSorting, INotifyClosing>(records, this) &&
         listening::start<INotifyTableRecords, INotifyTableLayout>(binding.records, this) &&
         listening::start<INotifyDBProperties>(binding.database, this) && SUCCEEDED(countRecords(&count));
}

void CAssetTagCollection::stopListening() {
  listening::stop<INotifyCollectionRecords, INotifyCollectionSorting, INotifyClosing>(records_, this);
  listening::stop<INotifyTableRecords, INotifyTableLayout>(binding_.records, this);
  listening::stop<INotifyDBProperties>(binding_.database, this);
}

HRESULT CAssetTagCollection::close() {
  if (!isBound()) return E_FAIL;
  stopListening();
  return records_->close();
}

HRESULT CAssetTagCollection::clone(IAssetTagCollection** copy) {
  if (!isBound() || !allGiven(copy)) return E_FAIL;
  *copy = nullptr;
  CInterfacePtr<ICollection> records;
  return SUCCEEDED(records_->clone(records.out())) ? create(records, catalog_, binding_, copy) : E_FAIL;
}

bool CAssetTagCollection::isBound() const { return allGiven(records_); }

bool CAssetTagCollection::knowsFields() const {
  return isBound() && (fields_ || reportError(CatalogObjectError::kNotSupported));
}

HRESULT CAssetTagCollection::getBaseObject(IUnknown** object) { return isBound() ? records_.handOut(object) : E_FAIL; }

HRESULT CAssetTagCollection::reserved(void* argument) {
  return isBound() && allGiven(argument) ? fail(CatalogObjectError::kNotSupported) : E_FAIL;
}

// ---- Finding and counting

HRESULT CAssetTagCollection::findAll() { return isBound() ? records_->findAll() : E_FAIL; }

HRESULT CAssetTagCollection::findByQuery(IQuery* query) {
  return allGiven(records_, query) ? records_->findByQuery(query) : E_FAIL;
}

HRESULT CAssetTagCollection::narrowByQuery(IQuery* query) {
  return allGiven(records_, query) ? records_->narrowByQuery(query) : E_FAIL;
}

HRESULT CAssetTagCollection::extendByQuery(IQuery* query) {
  return allGiven(records_, query) ? records_->extendByQuery(query) : E_FAIL;
}

HRESULT CAssetTagCollection::countRecords(int32_t* count) {
  if (!allGiven(records_, count)) return E_FAIL;
  *count = rowCount();
  if (countValid_) return S_OK;

  int32_t current = 0;
  if (FAILED(records_->getCount(&current))) return E_FAIL;
  resetRows(current);
  countValid_ = true;
  // A change that came meanwhile must not go unnoticed.
  if (FAILED(records_->getCount(count))) return withStaleCount(E_FAIL);
  return *count == current ? S_OK : withStaleCount(S_OK);
}

HRESULT CAssetTagCollection::withStaleCount(HRESULT result) {
  countValid_ = false;
  return result;
}

HRESULT CAssetTagCollection::countTableRecords(int32_t* count) {
  return allGiven(records_, count) ? binding_.records->getRecordCount(count) : E_FAIL;
}

HRESULT CAssetTagCollection::getRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) {
  return allGiven(records_, ids) ? records_->getRecordIDs(first, count, ids) : E_FAIL;
}

HRESULT CAssetTagCollection::containsRecordByID(int32_t recordID, bool* found) {
  return allGiven(records_, found) ? records_->containsRecord(recordID, found) : E_FAIL;
}

HRESULT CAssetTagCollection::getRecordIndex(int32_t recordID, int32_t* position, bool* found) {
  return isBound() ? records_->getRecordPosition(recordID, position, found) : E_FAIL;
}

// ---- Sorting

HRESULT CAssetTagCollection::addSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) {
  return isBound() ? records_->enableSorting(fieldIDs, count, exclusive) : E_FAIL;
}

HRESULT CAssetTagCollection::replaceSortings(const int32_t* fieldIDs, int32_t count) {
  return isBound() ? records_->disableSorting(fieldIDs, count) : E_FAIL;
}

HRESULT CAssetTagCollection::getSortings(int32_t* enabled, int32_t* enabledCount, int32_t* sorted,
                                         int32_t* sortedCount) {
  return isBound() ? records_->getSortingFields(enabled, enabledCount, sorted, sortedCount) : E_FAIL;
}

HRESULT CAssetTagCollection::setFreeOrder() { return knowsFields() ? records_->freezeOrder() : E_FAIL; }

HRESULT CAssetTagCollection::clearOrder() { return knowsFields() ? records_->unsort() : E_FAIL; }

HRESULT CAssetTagCollection::setSorting(const GUID& field) {
  int32_t id = 0;
  bool found = false;
  if (!knowsFields() || FAILED(fields_->findFieldByGUID(field, &id, nullptr, nullptr, nullptr, &found))) return E_FAIL;
  return found ? records_->sortByField(id) : fail(CatalogObjectError::kUnknownField);
}

HRESULT CAssetTagCollection::getSorting(SortMode* mode, GUID* field, SortDirection* direction) {
  SortMode current = SortMode::kUnsorted;
  int32_t id = ICollection::kNoField;
  if (!allGiven(field) || !knowsFields() || FAILED(records_->getSorting(&current, &id, direction))) return E_FAIL;
  if (mode) *mode = current;
  if (current != SortMode::kByField) return S_OK;

  bool found = false;
  return SUCCEEDED(fields_->getFieldGUID(id, field, &found)) && found ? S_OK : fail(CatalogObjectError::kUnknownField);
}

HRESULT CAssetTagCollection::getSortDirection(SortDirection* direction) {
  return allGiven(direction) && knowsFields() ? records_->getSorting(nullptr, nullptr, direction) : E_FAIL;
}

HRESULT CAssetTagCollection::setSortDirection(SortDirection direction) {
  SortDirection current = direction;
  if (FAILED(getSortDirection(&current))) return E_FAIL;
  if (current == direction) return S_OK;
  if (FAILED(records_->setSortDirection(direction))) return E_FAIL;
  reverseRows();
  return S_OK;
}

// ---- Asset tags

HRESULT CAssetTagCollection::getAssetTagByID(int32_t recordID, IIDList* fields, IAssetTag** tag) {
  CInterfacePtr<IRecord> record;
  if (!allGiven(records_, tag) || FAILED(records_->getRecord(recordID, fields, record.out()))) return E_FAIL;
  return CAssetTag::create(catalog_, binding_.records, record, tag);
}

HRESULT CAssetTagCollection::getAssetTagsByID(std::span<const int32_t> ids, IIDList* fields,
                                              std::vector<CInterfacePtr<IAssetTag>>* tags) {
  if (!allGiven(records_, tags)) return E_FAIL;
  tags->clear();
  const auto stored = records_.as<IStoredRecords>();
  std::vector<CInterfacePtr<IRecord>> records;
  if (stored && FAILED(stored->getRecords(ids, fields, IStoredRecords::kNoLimit, &records))) return E_FAIL;
  for (const auto& record : records) {
    CInterfacePtr<IAssetTag> tag;
    if (FAILED(CAssetTag::create(catalog_, binding_.records, record, tag.out()))) return E_FAIL;
    tags->push_back(std::move(tag));
  }
  return S_OK;
}

HRESULT CAssetTagCollection::getRecordData(int32_t recordID, IIDList* fields, IPack** values) {
  CInterfacePtr<IRecord> record;
  if (!allGiven(records_, values) || FAILED(records_->getRecord(recordID, fields, record.out()))) return E_FAIL;
  return record->getValuesPack(values);
}

HRESULT CAssetTagCollection::getAssetTagAt(int32_t position, IIDList* fields, IAssetTag** tag) {
  CInterfacePtr<IUnsortedIDList> ids;
  if (position >= 0 && FAILED(records_->getRecordIDs(position, 1, ids.out()))) return E_FAIL;
  const auto id = id_lists::count(ids) > 0 ? id_lists::at(ids, 0) : std::nullopt;
  return id ? getAssetTagByID(*id, fields, tag) : fail(Error::kRecordNotFound);
}

HRESULT CAssetTagCollection::stepCursor(int32_t step, IIDList* fields, IAssetTag** tag) {
  if (!allGiven(records_, fields, tag)) return E_FAIL;
  int32_t position = cursor_;
  do {
    if (step > 0 ? position >= rowCount() - 1 : position <= 0) return fail(CatalogObjectError::kBadPosition);
  } while (!cursor_.compare_exchange_weak(position, position + step));
  return getAssetTagAt(position + step, fields, tag);
}

HRESULT CAssetTagCollection::getCurrentAssetTag(IIDList* fields, IAssetTag** tag) {
  return allGiven(records_, fields, tag) ? getAssetTagAt(cursor_, fields, tag) : E_FAIL;
}

HRESULT CAssetTagCollection::getNextAssetTag(IIDList* fields, IAssetTag** tag) { return stepCursor(1, fields, tag); }

HRESULT CAssetTagCollection::getPreviousAssetTag(IIDList* fields, IAssetTag** tag) {
  return stepCursor(-1, fields, tag);
}

HRESULT CAssetTagCollection::getCurrentIndex(int32_t* position) {
  return isBound() ? answer(position, cursor_.load()) : E_FAIL;
}

HRESULT CAssetTagCollection::setCurrentIndex(int32_t position) {
  if (!isBound()) return E_FAIL;
  cursor_ = position;
  return S_OK;
}

// ---- Adding, removing and moving

HRESULT CAssetTagCollection::addRecordByID(int32_t recordID, int32_t* position) {
  return isBound() ? withStaleCount(records_->addRecord(recordID, position, nullptr)) : E_FAIL;
}

HRESULT CAssetTagCollection::addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) {
  if (!isBound()) return E_FAIL;
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (!progress) return fail(CatalogObjectError::kCannotCreate, "CProgressDialog");
  return withStaleCount(records_->addRecordsWithProgress(ids, count, addedCount, progress));
}

HRESULT CAssetTagCollection::addRecordsWithoutProgress(const int32_t* ids, int32_t count, int32_t* addedCount) {
  return isBound() ? withStaleCount(records_->addRecords(ids, count, addedCount)) : E_FAIL;
}

HRESULT CAssetTagCollection::addAssetTag(IAssetTag* tag) {
  int32_t id = 0;
  return allGiven(tag) && SUCCEEDED(tag->getRecordID(&id)) ? addRecordByID(id, nullptr) : E_FAIL;
}

HRESULT CAssetTagCollection::removeRecordByID(int32_t recordID) { return removeRecordsByID(&recordID, 1, nullptr); }

HRESULT CAssetTagCollection::removeRecordsByID(const int32_t* ids, int32_t count, int32_t* removedCount) {
  return isBound() ? withStaleCount(records_->removeRecords(ids, count, removedCount)) : E_FAIL;
}

HRESULT CAssetTagCollection::removeRecordAt(int32_t position) {
  return isBound() ? withStaleCount(records_->removeRecordsAt(position, 1, nullptr)) : E_FAIL;
}

HRESULT CAssetTagCollection::moveRecord(int32_t fromPosition, int32_t toPosition) {
  return isBound() ? records_->moveRecord(fromPosition, toPosition) : E_FAIL;
}

HRESULT CAssetTagCollection::moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) {
  return isBound() ? records_->moveRecordByID(recordID, toPosition, fromPosition) : E_FAIL;
}

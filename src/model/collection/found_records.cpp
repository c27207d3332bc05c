// The found records of a CMultiCatalogCollection, and their order.
#include "base/com/registry.h"
#include "base/values/id_list_access.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/values/progress.h"
#include "model/collection/binding.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"

namespace {

/// In the flat list of found records: the catalog ID and the record ID.
constexpr int32_t kEntriesPerRecord = 2;
constexpr int32_t kNotFound = -1;

template <class T>
int32_t countOf(std::span<T> items) {
  return static_cast<int32_t>(items.size());
}

}  // namespace

bool CMultiCatalogCollection::countRecords(int32_t* count) { return call(&IAssetTagSuperCollection::getCount, count); }

bool CMultiCatalogCollection::countTotalRecords(int32_t* count) {
  return call(&IAssetTagSuperCollection::getTotalCount, count);
}

bool CMultiCatalogCollection::getRecord(int32_t index, CRecord** record) {
  *record = nullptr;
  tRecordRec found;
  return getCatalogAndRecordID(index, &found.catalogID, &found.recordID) &&
         getRecord(found.catalogID, found.recordID, record);
}

bool CMultiCatalogCollection::getRecord(int32_t catalogID, int32_t recordID, CRecord** record) {
  return getRecord(catalogID, recordID, nullptr, record);
}

bool CMultiCatalogCollection::getRecord(int32_t catalogID, int32_t recordID, IIDList* fields, CRecord** record) {
  *record = nullptr;
  const auto binding = open();
  CRefPtr<CCatalogCollection> member;
  if (!binding || !getCatalogCollectionByCatalogID(catalogID, member.out())) return false;

  if (!fields) {
    // The cheap way, which works when the member's own record set can read the record.
    const ErrorSilencer quiet;
    const auto made = makeObject<CRecord>();
    if (made->initializeByID(member, binding->session, member, recordID, {}, CRecord::kUnknownIndex)) {
      return giveRef(made, record);
    }
  }
  CInterfacePtr<IAssetTag> tag;
  return SUCCEEDED(binding->records->getAssetTag(catalogID, recordID, fields, tag.out())) &&
         newInitialized(record, member, binding->session, member, tag, CXString(), CRecord::kUnknownIndex);
}

bool CMultiCatalogCollection::getCatalogRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) {
  return call(&IAssetTagSuperCollection::getCatalogRecordIDs, start, count, ids);
}

bool CMultiCatalogCollection::getFoundRecords(std::vector<tRecordRec>* records) {
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (!countRecords(&count)) return false;
  if (count > 0 && !getCatalogRecordIDs(0, count * kEntriesPerRecord, list.out())) return false;
  const auto entries = id_lists::read(list);
  if (!entries) return false;
  records->clear();
  records->reserve(entries->size() / kEntriesPerRecord);
  for (size_t entry = 0; entry + 1 < entries->size(); entry += kEntriesPerRecord) {
    records->push_back({(*entries)[entry], (*entries)[entry + 1]});
  }
  return true;
}

bool CMultiCatalogCollection::getRecordCatalogID(int32_t index, int32_t* catalogID) {
  int32_t recordID = 0;
  return getCatalogAndRecordID(index, catalogID, &recordID);
}

bool CMultiCatalogCollection::getCatalogAndRecordID(int32_t index, int32_t* catalogID, int32_t* recordID) {
  int32_t count = 0;
  if (!countRecords(&count)) return false;
  CInterfacePtr<IUnsortedIDList> list;
  const bool inRange = index >= 0 && index < count;
  if (inRange && !getCatalogRecordIDs(index * kEntriesPerRecord, kEntriesPerRecord, list.out())) return false;
  const auto entries = id_lists::read(list);
  if (!entries || entries->size() != kEntriesPerRecord) return fail(RecordsError::kBadPosition);
  *catalogID = entries->front();
  *recordID = entries->back();
  return true;
}

bool CMultiCatalogCollection::findPosition(int32_t catalogID, int32_t recordID, int32_t* index) {
  const auto binding = open();
  if (!binding) return false;
  const ErrorSilencer quiet;
  if (FAILED(binding->records->getAssetTagPosition(catalogID, recordID, index))) *index = kNotFound;
  return true;
}

bool CMultiCatalogCollection::containsRecordByID(int32_t catalogID, int32_t recordID, bool* contains) {
  int32_t index = kNotFound;
  if (!findPosition(catalogID, recordID, &index)) return false;
  *contains = index != kNotFound;
  return true;
}

bool CMultiCatalogCollection::indexOf(CRecord* record, int32_t* index) {
  *index = kNotFound;
  CRefPtr<CCatalogCollection> collection;
  int32_t recordID = 0;
  if (!record || !record->getCatalogCollection(collection.out()) || !collection) return open() != nullptr;
  return record->getID(&recordID) && findPosition(memberIDOf(collection), recordID, index);
}

bool CMultiCatalogCollection::addRecord(int32_t catalogID, int32_t recordID) {
  int32_t position = 0;
  return call(&IAssetTagSuperCollection::addAssetTagByID, catalogID, recordID, &position);
}

bool CMultiCatalogCollection::addRecords(std::span<const tRecordRec> records, int32_t* addedCount, bool withProgress) {
  const auto add =
      withProgress ? &IAssetTagSuperCollection::addRecordsWithProgress : &IAssetTagSuperCollection::addRecords;
  int32_t added = 0;
  const bool done = records.empty() ? open() != nullptr : call(add, records.data(), countOf(records), &added);
  if (addedCount) *addedCount = added;
  return done;
}

bool CMultiCatalogCollection::removeRecord(int32_t catalogID, int32_t recordID) {
  return call(&IAssetTagSuperCollection::removeRecord, catalogID, recordID);
}

bool CMultiCatalogCollection::removeRecords(std::span<const tRecordRec> records) {
  if (records.empty()) return open() != nullptr;
  return call(&IAssetTagSuperCollection4::removeRecords, records.data(), countOf(records));
}

bool CMultiCatalogCollection::removeAllRecords() {
  int32_t count = 0;
  return countRecords(&count) && (count == 0 || findNoRecords());
}

bool CMultiCatalogCollection::moveRecord(int32_t from, int32_t to) {
  return call(&IAssetTagSuperCollection::moveAssetTag, from, to);
}

bool CMultiCatalogCollection::getRecordFieldValues(std::span<const GUID> fields, IPack** values) {
  return call(&IAssetTagSuperCollection4::getRecordFieldValues, fields.data(), countOf(fields), values);
}

bool CMultiCatalogCollection::getRecordFieldValues(std::span<const tRecordRec> records, std::span<const GUID> fields,
                                                   IPack** values) {
  // A null array would stand for all found records.
  static constexpr tRecordRec kNone;
  return call(&IAssetTagSuperCollection5::getRecordFieldValuesOf, records.empty() ? &kNone : records.data(),
              countOf(records), fields.data(), countOf(fields), values);
}

bool CMultiCatalogCollection::getRecordFieldValues(int32_t catalogID, int32_t recordID, IIDList* fields,
                                                   IPack** values) {
  return call(&IAssetTagSuperCollection6::getRecordFieldValuesByID, catalogID, recordID, fields, values);
}

bool CMultiCatalogCollection::getFieldName(const GUID& field, CXString* name, bool* exists) {
  return call(&IAssetTagSuperCollection::getFieldName, field, name, exists);
}

bool CMultiCatalogCollection::getSuperLayoutFieldData(std::vector<CSuperLayoutFieldData>* fields) {
  return call(&IAssetTagSuperCollection::getSuperLayoutFieldData, fields);
}

bool CMultiCatalogCollection::setICategories(int32_t catalogID, ICategories* categories) {
  return call(&IAssetTagSuperCollection2::setICategories, catalogID, categories);
}

bool CMultiCatalogCollection::getDailyStatistics(const GUID& field, uint32_t firstDay, std::span<int32_t> counts) {
  return call(&IAssetTagSuperCollection7::getDailyStatistics, field, firstDay, counts.data(), countOf(counts));
}

bool CMultiCatalogCollection::setSorting(const GUID& field) {
  return call(&IAssetTagSuperCollection::setSortingByID, field, nullptr, nullptr);
}

bool CMultiCatalogCollection::setSorting_Progress(const GUID& field, bool* cancelled) {
  const auto progress = open() ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
  return progress && call(&IAssetTagSuperCollection::setSortingByID, field, progress, cancelled);
}

bool CMultiCatalogCollection::setFreesorted() { return call(&IAssetTagSuperCollection::setFreesorted); }

bool CMultiCatalogCollection::setSortDirection(SortDirection direction) {
  return call(&IAssetTagSuperCollection::setSortDirection, direction);
}

bool CMultiCatalogCollection::getSortDirection(SortDirection* direction) {
  return call(&IAssetTagSuperCollection::getSortDirection, direction);
}

bool CMultiCatalogCollection::getSorting(SortMode* mode, GUID* field, SortDirection* direction) {
  const auto binding = open();
  const ErrorSilencer quiet;
  return binding && SUCCEEDED(binding->records->getSorting(mode, field, direction));
}

bool CMultiCatalogCollection::getSortIndexed(const GUID& field, bool* indexed) {
  return call(&IAssetTagSuperCollection::getSortIndexed, field, indexed);
}

bool CMultiCatalogCollection::setPreferredSorting(const GUID& field) {
  return call(&IAssetTagSuperCollection3::setPreferredSorting, field);
}

bool CMultiCatalogCollection::setPreferredSortDirection(SortDirection direction) {
  return call(&IAssetTagSuperCollection3::setPreferredSortDirection, direction);
}

bool CMultiCatalogCollection::sortIfAllowed(bool* sorted) {
  return call(&IAssetTagSuperCollection3::sortIfAllowed, sorted);
}

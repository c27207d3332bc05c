// The found records of a CMultiCatalogCollection, and their order.
#include <algorithm>
#include <unordered_map>

#include "base/com/registry.h"
#include "base/values/id_list_access.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/list_rows.h"
#include "interfaces/values/progress.h"
#include "model/collection/binding.h"
#include "model/collection/collection_edits.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "services/databases/catalog_utilities.h"
#include "services/values/found_records.h"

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
  const auto binding = open();
  auto found = binding ? readFoundRecords(*binding->records.get()) : std::nullopt;
  if (found) *records = std::move(*found);
  return found.has_value();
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
  const auto catalogID = memberIDOf(collection);
  return record->getID(&recordID) && (catalogID ? findPosition(*catalogID, recordID, index) : open() != nullptr);
}

bool CMultiCatalogCollection::addRecord(int32_t catalogID, int32_t recordID) {
  int32_t position = 0;
  if (!call(&IAssetTagSuperCollection::addAssetTagByID, catalogID, recordID, &position)) return false;
  forgetSearches();
  noteEdit({CollectionEdit::Kind::kAdd, {{catalogID, recordID}}});
  return true;
}

bool CMultiCatalogCollection::addRecords(std::span<const tRecordRec> records, int32_t* addedCount, bool withProgress) {
  const auto add =
      withProgress ? &IAssetTagSuperCollection::addRecordsWithProgress : &IAssetTagSuperCollection::addRecords;
  int32_t added = 0;
  const bool done = records.empty() ? open() != nullptr : call(add, records.data(), countOf(records), &added);
  if (addedCount) *addedCount = added;
  if (!done || records.empty()) return done;
  forgetSearches();
  noteEdit({CollectionEdit::Kind::kAdd, {records.begin(), records.end()}});
  return true;
}

bool CMultiCatalogCollection::removeRecord(int32_t catalogID, int32_t recordID) {
  if (!call(&IAssetTagSuperCollection::removeRecord, catalogID, recordID)) return false;
  noteEdit({CollectionEdit::Kind::kRemove, {{catalogID, recordID}}});
  return true;
}

bool CMultiCatalogCollection::removeRecords(std::span<const tRecordRec> records) {
  if (!removeUnnoted(records)) return false;
  noteEdit({CollectionEdit::Kind::kRemove, {records.begin(), records.end()}});
  return true;
}

bool CMultiCatalogCollection::addUnnoted(std::span<const tRecordRec> records) {
  int32_t added = 0;
  if (records.empty()) return open() != nullptr;
  return call(&IAssetTagSuperCollection::addRecords, records.data(), countOf(records), &added);
}

bool CMultiCatalogCollection::removeUnnoted(std::span<const tRecordRec> records) {
  if (records.empty()) return open() != nullptr;
  return call(&IAssetTagSuperCollection4::removeRecords, records.data(), countOf(records));
}

bool CMultiCatalogCollection::removeAllRecords() {
  int32_t count = 0;
  return countRecords(&count) && (count == 0 || findNoRecords());
}

bool CMultiCatalogCollection::moveRecord(int32_t from, int32_t to) {
  if (!call(&IAssetTagSuperCollection::moveAssetTag, from, to)) return false;
  if (from == to) return true;
  const ErrorSilencer othersMayHaveReplacedTheList;
  const int32_t neighbour = from < to ? to - 1 : to + 1;
  tRecordRec moved;
  tRecordRec staying;
  if (getCatalogAndRecordID(to, &moved.catalogID, &moved.recordID) &&
      getCatalogAndRecordID(neighbour, &staying.catalogID, &staying.recordID)) {
    noteMove({moved}, staying);
  }
  return true;
}

bool CMultiCatalogCollection::moveRecords(const std::vector<tRecordRec>& records, const tRecordRec& staying) {
  if (!call(&ISelectedRecords::moveRecords, records, staying)) return false;
  noteMove(records, staying);
  return true;
}

void CMultiCatalogCollection::noteEditsIn(std::shared_ptr<CollectionEdits> edits) {
  const std::scoped_lock guard(lock_);
  edits_.swap(edits);
}

std::shared_ptr<CollectionEdits> CMultiCatalogCollection::peekEdits() {
  const std::scoped_lock guard(lock_);
  return edits_;
}

void CMultiCatalogCollection::noteEdit(CollectionEdit edit) {
  std::unique_lock guard(lock_);
  if (unfiltered_) {
    if (edit.kind != CollectionEdit::Kind::kRemove) {
      // Some of a move may have come since the others were hidden. All are known from now on, should they go again.
      const CollectionEdit come{CollectionEdit::Kind::kAdd, edit.records};
      come.applyTo(unfiltered_->records);
      come.applyTo(unfiltered_->left);
    }
    edit.applyTo(unfiltered_->records);
  }
  const auto edits = edits_;
  guard.unlock();
  if (edits) edits->note(std::move(edit));
}

void CMultiCatalogCollection::noteMove(std::vector<tRecordRec> moved, const tRecordRec& staying) {
  const auto isFollowed = [this] {
    const std::scoped_lock guard(lock_);
    return edits_ || unfiltered_;
  };
  std::vector<tRecordRec> shown;
  if (moved.empty() || !isFollowed() || !getFoundRecords(&shown)) return;
  const auto beside = std::ranges::find(shown, staying);
  const auto next = beside == shown.end() ? beside : std::next(beside);
  const bool goneBehind = next != shown.end() && std::ranges::count(moved, *next) > 0;
  noteEdit({CollectionEdit::Kind::kMove, std::move(shown), std::move(moved), goneBehind});
}

bool CMultiCatalogCollection::replaceInOrder(std::span<const tRecordRec> records) {
  return showNothing() && setFreesorted() && addUnnoted(records);
}

bool CMultiCatalogCollection::showRecords(std::span<const tRecordRec> records, Searches searches) {
  if (!replaceInOrder(records)) return false;
  forgetFormerResult(std::move(searches));
  return performPostProcessQuery();
}

bool CMultiCatalogCollection::arrangeRecords(std::span<const tRecordRec> order) {
  std::unordered_map<tRecordRec, size_t> places;
  for (const tRecordRec& record : order) places.emplace(record, places.size());
  const auto placeOf = [&](const tRecordRec& record) {
    const auto found = places.find(record);
    return found == places.end() ? places.size() : found->second;
  };
  std::vector<tRecordRec> shown;
  if (!getFoundRecords(&shown)) return false;
  std::ranges::stable_sort(shown, {}, placeOf);
  {
    // What the live filter hides comes back in that order too.
    const std::scoped_lock guard(lock_);
    if (unfiltered_) {
      std::ranges::stable_sort(unfiltered_->records, {}, placeOf);
      unfiltered_->freeOrder = true;
    }
  }
  return replaceInOrder(shown);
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

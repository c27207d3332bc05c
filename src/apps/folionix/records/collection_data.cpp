/*
 * Answers a record view's questions about its found records by asking the super collection through
 * its several interfaces, turning failures into zero, null or empty results. Positions are
 * resolved through lists of IDs, while states and row changes go through `IItemRows` and
 * `ISelectedRecords`. The watcher runs from the constructor to the destructor, and `GoOn` moves it
 * along with the session and the super collection, so that all three belong to the same
 * connection. An `ErrorSilencer` covers the lookups whose failure is an ordinary answer.
 */
#include "apps/folionix/records/collection_data.h"

#include "apps/folionix/records/rating.h"

#include <algorithm>
#include <array>

#include "apps/folionix/shell/write_access.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tags_together.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/id_list.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "services/values/row_history.h"

namespace {

// A record takes two IDs, the catalog's and then its own, and `getCatalogRecordIDs` counts single
// IDs. The record at position 3 therefore begins at ID 6.
constexpr int32_t kIDsPerRecord = 2;

}  // namespace

std::vector<tValueListEntry> entriesOf(IStringListTable* list) {
  int32_t count = 0;
  // The count starts at zero, so a call that fails without setting it yields an empty list.
  list->countStrings(&count);
  std::vector<tValueListEntry> entries(count);
  for (int32_t index = 0; index < count; ++index) {
    list->getStringAt(index, oiuGetModuleDefaultLanguage(), &entries[index].id, &entries[index].text, nullptr);
  }
  return entries;
}

CCollectionData::CCollectionData(CMultiCatalogCollection* collection, std::function<void()> onChange)
    : CCommonCollectionData(collection->peekPictaraSession()),
      collection_(collection),
      records_(collection->peekIAssetTagSuperCollection()),
      watcher_(makeObject<RecordWatcher>()) {
  watcher_->start(records_, std::move(onChange));
}

// Stopped explicitly, since dropping the pointer would not end the watching if anything else still
// held a reference to the watcher.
CCollectionData::~CCollectionData() { watcher_->stop(); }

// The base class holds a plain session pointer and `records_` belongs to the old connection, so
// both are fetched again. The watcher comes last because it needs the new `records_`.
void CCollectionData::GoOn() {
  SetSession(collection_->peekPictaraSession());
  records_ = collection_->peekIAssetTagSuperCollection();
  watcher_->moveTo(records_);
}

// ---- Records. A position may be out of date when it is asked for, so none of these reports an error.

int32_t CCollectionData::CountRecords() const {
  int32_t count = 0;
  // A failure counts as zero, so a caller cannot tell it from an empty list.
  return SUCCEEDED(records_->getCount(&count)) ? count : 0;
}

int32_t CCollectionData::CountTotalRecords() const {
  int32_t count = 0;
  return SUCCEEDED(records_->getTotalCount(&count)) ? count : 0;
}

int32_t CCollectionData::CountSelected() const {
  int32_t count = 0;
  return SUCCEEDED(GetSelection()->countSelected(&count)) ? count : 0;
}

std::optional<tRecordRec> CCollectionData::GetRecordAt(int32_t index) const {
  const ErrorSilencer silence;
  CInterfacePtr<IUnsortedIDList> list;
  std::array<int32_t, kIDsPerRecord> ids{};
  int32_t copied = 0;
  // Position 3 asks for IDs 6 and 7. A position behind the end either fails or copies fewer than
  // two IDs, and both give nothing.
  if (index < 0 || FAILED(records_->getCatalogRecordIDs(index * kIDsPerRecord, kIDsPerRecord, list.out())) ||
      FAILED(list->getIDs(0, kIDsPerRecord, ids.data(), &copied)) || copied != kIDsPerRecord) {
    return std::nullopt;
  }
  return tRecordRec{ids[0], ids[1]};
}

// The rows are asked of the object that `getSuperCollection` hands out, not of `records_` itself.
CInterfacePtr<IItemRows> CCollectionData::GetItemRows() const {
  CInterfacePtr<IUnknown> items;
  records_.as<IAssetTagSuperCollection6>()->getSuperCollection(items.out());
  return items.as<IItemRows>();
}

// `count` must not be negative, as it sizes the buffer. The result may be shorter than asked for
// when the list ends earlier.
std::vector<tRecordRec> CCollectionData::GetRecordsAt(int32_t index, int32_t count) const {
  std::vector<tRecordRec> records;
  if (count == 0) return records;
  const ErrorSilencer silence;
  CInterfacePtr<IUnsortedIDList> list;
  std::vector<int32_t> ids(size_t(count) * kIDsPerRecord);
  int32_t copied = 0;
  if (SUCCEEDED(records_->getCatalogRecordIDs(index * kIDsPerRecord, count * kIDsPerRecord, list.out()))) {
    list->getIDs(0, count * kIDsPerRecord, ids.data(), &copied);
  }
  // Takes only whole pairs that were really copied: with 5 IDs copied, two records come out and
  // the odd ID is dropped.
  for (int32_t at = 0; at + kIDsPerRecord <= copied; at += kIDsPerRecord) records.push_back({ids[at], ids[at + 1]});
  return records;
}

// Translates field GUIDs into the IDs of one catalog, whose layout has to be asked for them. Null
// means that the catalog or its layout could not be had, which the callers treat as unreadable.
CInterfacePtr<IIDList> CCollectionData::FieldIDsIn(int32_t catalogID, std::span<const GUID> fields) const {
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ITableLayout> layout;
  if (FAILED(records_->getCatalogByID(catalogID, catalog.out(), nullptr, nullptr)) ||
      FAILED(catalog->getRecordLayout(layout.out()))) {
    return nullptr;
  }
  std::vector<int32_t> ids;
  // Unless the caller names the categories, this pseudo field goes first, so a request for two
  // other fields carries up to three IDs.
  if (std::ranges::count(fields, record_field_uid::kCategories) == 0) ids.push_back(pseudo_field::kWithoutCategories);
  for (const GUID& field : fields) {
    // A field that this catalog does not know is left out, and the others are still read.
    if (int32_t id = 0; SUCCEEDED(layout->getFieldID(field, &id))) ids.push_back(id);
  }
  return newIDList(ids);
}

// Reads the leading run of records from one catalog in a single call. Records from catalogs 5, 5,
// 7, 5 give at most the first two items.
std::vector<tInfoItemRec> CCollectionData::GetItems(std::span<const tRecordRec> records,
                                                    std::span<const GUID> fields) const {
  const ErrorSilencer silence;
  std::vector<int32_t> ids;
  for (const tRecordRec& record : records) {
    // Stops instead of skipping, so that `ids` and `records` keep the same indexes; the pairing at
    // the end depends on it.
    if (record.catalogID != records.front().catalogID) break;
    ids.push_back(record.recordID);
  }
  CInterfacePtr<IAssetTagCollection> collection;
  // The test for emptiness must come first, because `front()` of an empty span is undefined.
  if (ids.empty() || FAILED(records_->getCatalogByID(records.front().catalogID, nullptr, collection.out(), nullptr))) {
    return {};
  }
  // A collection without this interface leaves `fieldIDs` null and the result empty, and the
  // caller then reads each record singly.
  const auto together = collection.as<IAssetTagsTogether>();
  const auto fieldIDs = together ? FieldIDsIn(records.front().catalogID, fields) : nullptr;
  std::vector<CInterfacePtr<IAssetTag>> tags;
  if (fieldIDs) together->getAssetTagsByID(ids, fieldIDs, &tags);
  std::vector<tInfoItemRec> items;
  // Pairs by index, so it relies on the tags coming in the order of `ids`. Three tags for five
  // records give the first three items.
  for (size_t at = 0; at < tags.size(); ++at) items.push_back({records[at], std::move(tags[at])});
  return items;
}

CInterfacePtr<IAssetTag> CCollectionData::GetAssetTag(const tRecordRec& record, bool* isOutOfReach) const {
  return ReadRecord(record, nullptr, isOutOfReach);
}

bool CCollectionData::IsDeleted(const tRecordRec& record) const {
  bool isOutOfReach = false;
  // No tag alone is not enough, since the record may only be unreadable for now. One whose catalog
  // the collection cannot find does count as deleted.
  return !GetAssetTag(record, &isOutOfReach) && !isOutOfReach;
}

CInterfacePtr<IAssetTag> CCollectionData::GetAssetTag(const tRecordRec& record, std::span<const GUID> fields) const {
  const ErrorSilencer silence;
  const auto fieldIDs = FieldIDsIn(record.catalogID, fields);
  return fieldIDs ? ReadRecord(record, fieldIDs) : nullptr;
}

// Asks the super collection first and, if that fails, the record's own catalog. The second call
// takes no field list, so `fieldIDs` limits only the first.
CInterfacePtr<IAssetTag> CCollectionData::ReadRecord(const tRecordRec& record, IIDList* fieldIDs,
                                                     bool* isOutOfReach) const {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetTag> tag;
  CRefPtr<CCatalogCollection> catalog;
  if (FAILED(records_->getAssetTag(record.catalogID, record.recordID, fieldIDs, tag.out())) &&
      collection_->getCatalogCollectionByCatalogID(record.catalogID, catalog.out())) {
    // The error is kept so that its code can tell a missing record from an unreachable one.
    // `isOutOfReach` is written only on this path, so callers must set it to false beforehand.
    const SavedError failure = SavedError::of([&] { catalog->getAssetTagByID(record.recordID, tag.out()); });
    if (isOutOfReach) *isOutOfReach = !tag && !meansNoSuchRecord(failure.code());
  }
  return tag;
}

std::optional<RowChanges> CCollectionData::GetRowChanges(uint64_t sinceState) const {
  const ErrorSilencer silence;
  RowChanges changes;
  const bool isKnown = SUCCEEDED(records_.as<ISelectedRecords>()->getSelectionChanges(sinceState, &changes));
  return isKnown ? std::optional(std::move(changes)) : std::nullopt;
}

// The rows found may belong to an older state than the present one, so the changes since then are
// applied to them. If the row was found in state 7 and the changes lead to state 9, the answer is
// the position in state 9, and so is `state`.
std::optional<int32_t> CCollectionData::IndexOf(const tRecordRec& record, uint64_t* state) const {
  const ErrorSilencer silence;
  uint64_t found = 0;
  std::vector<RowRange> rows;
  if (FAILED(GetItemRows()->getRowsOfItems({record}, &found, &rows))) return std::nullopt;
  const auto changes = GetRowChanges(found);
  // Changes that do not go back as far as the state of the rows cannot be applied to them.
  if (!changes || !changes->reachBackTo(found)) return std::nullopt;
  // Set even if no row is left below, so go by the returned position and not by this.
  if (state) *state = changes->state;
  rows = followRows(rows, changes->steps, changes->count);
  return rows.empty() ? std::nullopt : std::optional(rows.front().first);
}

std::optional<tRecordRec> CCollectionData::GetRecordOf(uint64_t state, int32_t index) const {
  const ErrorSilencer silence;
  std::vector<tRecordRec> records;
  const bool isKnown = index >= 0 && SUCCEEDED(GetItemRows()->getItemsOfRows(state, {{index, 1}}, &records));
  return isKnown && !records.empty() ? std::optional(records.front()) : std::nullopt;
}

std::vector<tRecordRec> CCollectionData::GetSelectedRecords(size_t limit) const {
  const ErrorSilencer silence;
  std::vector<tRecordRec> selected;
  // The interface counts in 32 bits. The default limit of `SIZE_MAX` becomes `INT32_MAX` here,
  // where a bare cast would make it -1.
  records_.as<ISelectedRecords>()->getSelectedRecords(static_cast<int32_t>(std::min<size_t>(limit, INT32_MAX)),
                                                      &selected);
  return selected;
}

// Has no `ErrorSilencer`, so that a failure stays reported to the user of the command. Null also
// keeps an unknown selection apart from an empty one.
std::optional<std::vector<tRecordRec>> CCollectionData::TakeSelectedRecords() const {
  std::vector<tRecordRec> selected;
  const bool areKnown = SUCCEEDED(records_.as<ISelectedRecords>()->getSelectedRecords(INT32_MAX, &selected));
  return areKnown ? std::optional(std::move(selected)) : std::nullopt;
}

void CCollectionData::SelectRecords(std::span<const tRecordRec> records) const {
  const ErrorSilencer silence;
  records_.as<ISelectedRecords>()->selectRecords({records.begin(), records.end()});
}

// ---- Catalogs

std::vector<int32_t> CCollectionData::GetCatalogIDs() const {
  const ErrorSilencer silence;
  std::vector<int32_t> ids;
  collection_->getCatalogIDs(&ids);
  return ids;
}

bool CCollectionData::Allows(const CXString& permission) const {
  const ErrorSilencer silence;
  // One permitting catalog is enough. Those that cannot be reached are passed over, and without
  // any catalog the answer is false.
  return std::ranges::any_of(GetCatalogIDs(), [&](int32_t id) {
    CInterfacePtr<ICatalog> catalog;
    return SUCCEEDED(records_->getCatalogByID(id, catalog.out(), nullptr, nullptr)) &&
           shell::allows(GetSession(), catalog, permission);
  });
}

std::vector<tValueListEntry> CCollectionData::GetValueList(const GUID& field, int32_t catalogID) const {
  const ErrorSilencer silence;
  for (const int32_t id : catalogID == kAllCatalogs ? GetCatalogIDs() : std::vector{catalogID}) {
    CXString name;
    CInterfacePtr<IStringListTable> list;
    if (FAILED(records_->getStringEnum(id, field, &name, list.out())) || !list) continue;
    // The first list with entries ends the search. Lists of different catalogs are not merged, as
    // their IDs and order may differ.
    if (auto entries = entriesOf(list); !entries.empty()) return entries;
  }
  return {};
}

int32_t CCollectionData::GetRatingMaximum(const GUID& field) const {
  int32_t maximum = 0;
  for (const int32_t id : GetCatalogIDs()) {
    const int32_t stars = rating::mostStarsOf(GetValueList(field, id));
    // Keeps the smallest maximum, with 0 standing for none yet. Catalogs without stars do not
    // count: 5, 0 and 3 give 3.
    if (stars > 0 && (maximum == 0 || stars < maximum)) maximum = stars;
  }
  return maximum;
}

// ---- Finding

bool CCollectionData::FindRecords(const CListOf<tQueryRec>& queries, tQueryCombine combine) {
  // The second step runs only after a successful search, and the result is true only if both
  // succeed.
  return collection_->findRecords(queries, combine) && collection_->performPostProcessQuery();
}

bool CCollectionData::FindAllRecords() { return collection_->findAll(); }

bool CCollectionData::FindCategories(const CXString* tab, const CListOf<tQueryRec>& queries, tQueryCombine combine) {
  return SUCCEEDED(records_.as<IAssetTagSuperCollection2>()->findCategoriesWithString(queries, combine, tab));
}

bool CCollectionData::FindAllCategories(const CXString* tab) {
  return SUCCEEDED(records_.as<IAssetTagSuperCollection2>()->findAllCategoriesWithString(tab));
}

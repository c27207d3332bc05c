// Construction, and the lists of records to work on.
#include "operations/selection/selection_helper.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "interfaces/catalog/list_rows.h"
#include "interfaces/selection/selection.h"
#include "interfaces/values/id_list.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/values/found_records.h"

namespace {

// Gathers the selected rows into runs of neighbours, so that each run can be read with one call.
// Rows 2, 3, 4 and 7 become {2, 3} and {7, 1}. An empty result means that nothing is selected,
// while nullopt means that the selection is missing or could not be read.
std::optional<std::vector<RowRange>> selectedRows(ISelection* selection) {
  if (!selection) return std::nullopt;
  std::vector<RowRange> ranges;
  for (int32_t row = -1;;) {
    bool found = false;
    if (FAILED(selection->getNextSelect(&row, &found))) return std::nullopt;
    if (!found) return ranges;
    // A new range starts with a count of 0, because the next line counts the row in either case.
    // After {2, 2} row 4 continues the range, and row 7 opens another.
    if (ranges.empty() || ranges.back().first + ranges.back().count != row) ranges.push_back({row, 0});
    ++ranges.back().count;
  }
}

// Answers 0 for a null catalog or one whose ID can't be read. The error is silenced, so the caller
// goes on with 0 as the catalog ID.
int32_t databaseIDOf(ICatalog* catalog) {
  const ErrorSilencer quiet;
  int32_t id = 0;
  return catalog && duGetDatabaseID(catalog, &id) ? id : 0;
}

// Adds nothing to `records` unless the whole range could be read. The list may be shorter than
// `rows.count`, which can be INT32_MAX.
bool appendRows(IAssetTagCollection* collection, int32_t catalogID, RowRange rows, std::vector<tRecordRec>* records) {
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(collection->getRecordIDs(rows.first, rows.count, list.out()))) return false;
  const auto ids = id_lists::read(list);
  if (!ids) return false;
  for (const int32_t id : *ids) records->push_back({catalogID, id});
  return true;
}

}  // namespace

CSelectionHelper::CSelectionHelper(CPictaraSession* session, CAppEnv* env, ICatalog* catalog,
                                   IAssetTagCollection* collection, ICategories* categories,
                                   const std::vector<int32_t>* recordIDs, IAssetAccess* destination, bool showProgress)
    : session_(session),
      env_(env),
      catalog_(catalog),
      collection_(collection),
      categories_(categories),
      destination_(destination),
      showProgress_(showProgress) {
  // A null pointer leaves the selection in force. An empty list does not: it still stands in for
  // the selection, with no records. The IDs are copied, so the caller's vector may go afterwards.
  if (!recordIDs) return;
  const int32_t catalogID = databaseIDOf(catalog);
  externalList_.emplace();
  for (const int32_t id : *recordIDs) externalList_->push_back({catalogID, id});
}

CSelectionHelper::CSelectionHelper(CPictaraSession* session, IAssetTagSuperCollection* collection,
                                   const CListOf<tSimpleCategoryRec>* sections, bool showProgress,
                                   IAssetAccess* destination)
    : session_(session),
      superCollection_(collection),
      sections_(sections),
      destination_(destination),
      showProgress_(showProgress) {}

CSelectionHelper::CSelectionHelper(CMultiCatalogCollection* collection, const CListOf<tSimpleCategoryRec>* sections,
                                   bool showProgress, IAssetAccess* destination)
    : CSelectionHelper(collection->peekPictaraSession(), collection->peekIAssetTagSuperCollection(), sections,
                       showProgress, destination) {
  // This is set in the body because a delegating constructor can't initialize members itself.
  shown_ = collection;
}

// Reads the collection afresh and disregards an external list. Nullopt is a failure, an empty list
// is none. Where there is a super collection, it takes precedence over the single one.
std::optional<std::vector<tRecordRec>> CSelectionHelper::CreateWorkingList(bool allRecords) const {
  if (!superCollection_ && !collection_) return std::nullopt;
  std::vector<tRecordRec> records;
  if (allRecords && superCollection_) return readFoundRecords(*superCollection_.get());
  if (superCollection_) {
    const auto selection = superCollection_.as<ISelectedRecords>();
    return selection && SUCCEEDED(selection->getSelectedRecords(INT32_MAX, &records))
               ? std::optional(std::move(records))
               : std::nullopt;
  }
  std::optional<std::vector<RowRange>> ranges;
  // The count only tells whether there is anything to read. With 0 no range is made, and the
  // result is an empty list.
  if (allRecords) {
    int32_t count = 0;
    if (FAILED(collection_->countRecords(&count))) return std::nullopt;
    ranges.emplace();
    // Others may have added some since.
    if (count > 0) ranges->push_back({0, INT32_MAX});
  } else {
    ranges = selectedRows(collection_.as<ISelection>());
    if (!ranges) return std::nullopt;
  }

  const int32_t catalogID = databaseIDOf(catalog_);
  for (const RowRange rows : *ranges) {
    // One unreadable range discards the whole list, so that no command works on a part of the
    // records unnoticed.
    if (!appendRows(collection_, catalogID, rows, &records)) return std::nullopt;
  }
  return records;
}

// Without sections it succeeds and changes nothing, so callers should set `*categories`
// beforehand. With sections, an unlisted catalog is a failure. The result carries a reference of
// its own, which the caller has to release.
bool CSelectionHelper::getCategoriesByCatalogID(int32_t catalogID, ICategories** categories) const {
  if (!sections_) return true;
  const auto section = std::ranges::find(*sections_, catalogID, &tSimpleCategoryRec::catalogID);
  if (section == sections_->end()) return false;
  *categories = CInterfacePtr(section->categories).detach();
  return true;
}

// A collection without a selection interface gives false and leaves `*count` as it was.
bool CSelectionHelper::countSelectedRecords(IAssetTagSuperCollection* collection, int32_t* count) {
  const auto selection = queryInterface<ISelection>(collection);
  return selection && SUCCEEDED(selection->countSelected(count));
}

bool CSelectionHelper::selectionContainsOneCatalogOnly(CPictaraSession* session, IAssetTagSuperCollection* collection,
                                                       bool* oneCatalog, ICatalog** catalog) {
  *oneCatalog = false;
  const auto records = CSelectionHelper(session, collection, nullptr, false, nullptr).CreateWorkingList(false);
  // An empty selection counts as success, with `*oneCatalog` false and `*catalog` untouched. Only
  // an unreadable one fails.
  if (!records || records->empty()) return records.has_value();
  const int32_t first = records->front().catalogID;
  *oneCatalog = std::ranges::all_of(*records, [first](const tRecordRec& id) { return id.catalogID == first; });
  // The catalog is fetched even when the records come from several. If that fails the answer is
  // false, although `*oneCatalog` has been set already.
  return !catalog || SUCCEEDED(collection->getCatalogByID(first, catalog, nullptr, nullptr));
}

// Sorting, and keeping the user's sorting in force.
#include "access/catalog/asset_tag_super_collection.h"
#include "access/catalog/catalog_object_error.h"
#include "access/collections/merge_driver.h"
#include "base/com/registry.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "framework/mouse/cursor.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/progress.h"
#include "services/preferences/sorting_preferences.h"

namespace {

// Sorts the wrapped collection and restores the user's choice after finds and other changes. The
// choice lives in sorting_, under its own lock, and may differ from the order that readSorting
// reports. A field together with kUnsorted means that the sorting is wanted but not in force, and
// this is what keepSorting acts on. Finds and resync both end up there, and it sorts through the
// same public methods that a caller uses. While sortsRunning_ is above zero it starts nothing, so
// the events of a sort can't set off another.
enum class Text : int32_t { kSortingTitle = 108 };

/// Merging up to so many records is over too soon for a dialog.
constexpr int32_t kQuickMergeRecords = 1000;

}  // namespace

// ---- What the user chose

auto CAssetTagSuperCollection::sorting() const -> Sorting {
  const std::scoped_lock guard(sortingLock_);
  return sorting_;
}

auto CAssetTagSuperCollection::readSorting() const -> std::optional<Sorting> {
  Sorting actual;
  if (FAILED(collection_->getSorting(&actual.mode, &actual.field, &actual.direction))) return std::nullopt;
  return actual;
}

// Answers from the remembered choice, not from the wrapped collection, so a field may come back
// with kUnsorted. Each pointer may be null, which the two getters below rely on.
HRESULT CAssetTagSuperCollection::getSorting(SortMode* mode, GUID* field, SortDirection* direction) {
  if (!isBound()) return E_FAIL;
  const Sorting chosen = sorting();
  if (mode) *mode = chosen.mode;
  if (field) *field = chosen.field;
  if (direction) *direction = chosen.direction;
  return S_OK;
}

HRESULT CAssetTagSuperCollection::getSortDirection(SortDirection* direction) {
  return getSorting(nullptr, nullptr, direction);
}

HRESULT CAssetTagSuperCollection::getSortingByID(GUID* field) { return getSorting(nullptr, field, nullptr); }

// Only notes the wish. Resetting the mode to kUnsorted makes the next keepSorting apply it, since
// that skips a choice already marked as in force.
HRESULT CAssetTagSuperCollection::setPreferredSorting(const GUID& field) {
  changeSorting([&](Sorting& chosen) { chosen = {SortMode::kUnsorted, field, chosen.direction}; });
  return S_OK;
}

HRESULT CAssetTagSuperCollection::setPreferredSortDirection(SortDirection direction) {
  changeSorting([&](Sorting& chosen) { chosen = {SortMode::kUnsorted, chosen.field, direction}; });
  return S_OK;
}

HRESULT CAssetTagSuperCollection::setFreesorted() {
  if (!isBound() || FAILED(collection_->setFreesorted())) return E_FAIL;
  // The direction survives, so a later sort by a field still runs the way the user last chose.
  changeSorting([](Sorting& chosen) { chosen = {SortMode::kFrozen, kNoSortField, chosen.direction}; });
  return S_OK;
}

HRESULT CAssetTagSuperCollection::setSortDirection(SortDirection direction) {
  SortDirection current = direction;
  if (!isBound() || FAILED(collection_->getSortDirection(&current))) return E_FAIL;
  ++sortsRunning_;
  const ScopeGuard done([this] { --sortsRunning_; });
  const auto turn = [&] { return SUCCEEDED(collection_->setSortDirection(direction)); };
  // A direction that is already in force costs no reordering, but is still noted as chosen below.
  if (current != direction && !reorder(turn)) return E_FAIL;
  changeSorting([&](Sorting& chosen) { chosen.direction = direction; });
  return S_OK;
}

// ---- Sorting

template <class Change>
bool CAssetTagSuperCollection::reorder(const Change& change) {
  // The selection is carried over as record IDs, because positions mean nothing once the order has
  // changed.
  std::vector<tRecordRec> selected;
  {
    const ErrorSilencer aFindHasReplacedThem;
    getSelectedRecords(INT32_MAX, &selected);
  }
  const bool isDone = change();
  const ErrorSilencer onlyTheChangeCounts;
  // An older server doesn't tell that the rows are others now.
  selectAll(false);
  // Runs even if the change failed, as the order may have been altered by then. The result depends
  // on the change alone.
  if (followRecords() && !selected.empty()) selectRecords(selected);
  return isDone;
}

bool CAssetTagSuperCollection::sort(const GUID& field, IProgress* progress, bool* cancelled) {
  ZT_Cursor cursor(gui::Cursor::kArrow, true);
  bool ready = false;
  if (FAILED(collection_->canSortByField(field, &ready))) return false;
  if (!ready) {
    int32_t catalogs = 0;
    const auto count = readCount();
    if (!count || FAILED(collection_->countCatalogs(&catalogs))) return false;
    // The dialog needs several catalogs and more than 1000 records: two catalogs with 1000 records
    // get the wait cursor, with 1001 the dialog. A single catalog gets the cursor whatever its
    // size.
    if (progress && catalogs > 1 && *count > kQuickMergeRecords) {
      const CXString title = moduleString(Text::kSortingTitle);
      if (FAILED(progress->init(&title, true, true)) || FAILED(progress->setValue(kProgressShowNow))) return false;
    } else {
      cursor.Set(gui::Cursor::kWait);
      progress = nullptr;
    }
  }

  const auto sorter = collection_.as<ISuperCollection3>();
  if (!sorter) return fail(CatalogObjectError::kMissingInterface);
  // Having the interface is not enough; the probe tells whether the cancellable sort can be used.
  // Otherwise the sort is started and its merge driven from here.
  if (SUCCEEDED(sorter->probeInterface3()))
    return SUCCEEDED(sorter->sortByFieldCancellable(field, progress, cancelled));
  return SUCCEEDED(collection_->sortByField(field)) && driveSuperCollectionMerge(progress, collection_, cancelled);
}

HRESULT CAssetTagSuperCollection::setSortingByID(const GUID& field, IProgress* progress, bool* cancelled) {
  if (!isBound()) return E_FAIL;
  bool stopped = false;
  ++sortsRunning_;
  // Until the new order counts as chosen, since one that was not chosen is replaced.
  const ScopeGuard done([this] { --sortsRunning_; });
  const bool isSorted = reorder([&] { return sort(field, progress, &stopped); });
  // The order is read back instead of assumed, because a stopped sort may leave another one in
  // force.
  const auto actual = isSorted ? readSorting() : std::nullopt;
  if (cancelled) *cancelled = stopped;

  changeSorting([&](Sorting& chosen) {
    if (actual) chosen = *actual;
    // Clears a wish that could not be fulfilled, or keepSorting would try the same sort again at
    // each change.
    if (chosen.mode == SortMode::kUnsorted) chosen.field = kNoSortField;
  });
  return toResult(actual.has_value());
}

// ---- Keeping it in force

bool CAssetTagSuperCollection::keepSorting(int32_t count, bool* sorted) {
  if (sorted) *sorted = false;
  const Sorting chosen = sorting();
  if (chosen.field == kNoSortField || chosen.mode != SortMode::kUnsorted || sortsRunning_ > 0) return true;

  const auto preferences = SortingPreferences::of(session_);
  if (!preferences) return false;
  // The limit itself is still sorted: with a maximum of 5000, a count of 5000 is sorted and 5001
  // is left as it is.
  if (!preferences->keepSorting || count > preferences->maximumRecords) return true;

  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (!progress) return fail(CatalogObjectError::kCannotCreate, "CProgressDialog");
  bool cancelled = false;
  // Held across both calls, so that events between the change of direction and the sort don't
  // start a sort of their own.
  ++sortsRunning_;
  const bool done =
      SUCCEEDED(setSortDirection(chosen.direction)) && SUCCEEDED(setSortingByID(chosen.field, progress, &cancelled));
  --sortsRunning_;
  if (sorted) *sorted = done && !cancelled;
  return done;
}

HRESULT CAssetTagSuperCollection::sortIfAllowed(bool* sorted) { return toResult(keepSorting(rowCount(), sorted)); }

void CAssetTagSuperCollection::reconcileSorting() {
  const auto actual = readSorting();
  if (!actual) return;
  changeSorting([&](Sorting& chosen) {
    // If F ascending is chosen and the collection reports F descending, the mode becomes
    // kUnsorted, and keepSorting below sorts by F ascending again.
    const bool asChosen = actual->field == chosen.field && actual->direction == chosen.direction;
    if (actual->mode == SortMode::kFrozen) chosen.mode = SortMode::kFrozen;
    if (actual->mode == SortMode::kByField) chosen.mode = asChosen ? SortMode::kByField : SortMode::kUnsorted;
  });
  keepSorting(rowCount(), nullptr);
}

void CAssetTagSuperCollection::dropSortFieldIfGone() {
  const GUID field = sorting().field;
  if (field == kNoSortField || field == record_field_uid::kCategories) return;
  const ErrorSilencer silencer;
  bool indexed = false;
  // A failed query counts as gone, like a field without an index. The direction is kept.
  if (SUCCEEDED(getSortIndexed(field, &indexed)) && indexed) return;
  setPreferredSorting(kNoSortField);
}

// Runs a find, drops the old selection, restores direction and sorting, and announces the outcome
// once, even after a failure.
template <class Find>
HRESULT CAssetTagSuperCollection::findKeepingSorting(Find find) {
  if (!isBound()) return E_FAIL;
  const bool reversed = sorting().direction == SortDirection::kDescending;
  // Listeners hear of the result once, and not of every step.
  sendCollectionChanged_ = false;
  const bool found =
      SUCCEEDED(find()) && (!reversed || SUCCEEDED(collection_->setSortDirection(SortDirection::kDescending)));
  if (found) selectAll(false);
  const auto actual = found ? readSorting() : std::nullopt;
  // The mode is the actual one but the field stays the user's, so an order lost in the find shows
  // up as a wish for keepSorting to fulfil.
  if (actual) changeSorting([&](Sorting& chosen) { chosen = {actual->mode, chosen.field, actual->direction}; });

  int32_t count = rowCount();
  const auto items = collection_.as<ISuperCollection6>();
  // Asks the wrapped collection, since the rows here may not have followed the find yet.
  const bool counted = SUCCEEDED(items ? items->getItemCount(&count) : collection_->getCount(&count));
  const bool complete = actual && counted && keepSorting(count, nullptr);
  // Must precede resync, which would otherwise return without updating the rows or telling anyone.
  sendCollectionChanged_ = true;
  resync(kAllCatalogs, count);
  return toResult(complete);
}

// Capturing by reference is enough, because the find runs before findKeepingSorting returns.
HRESULT CAssetTagSuperCollection::findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
  return findKeepingSorting([&] { return collection_->findRecords(queries, mode); });
}

HRESULT CAssetTagSuperCollection::findAllRecords() {
  return findKeepingSorting([&] { return collection_->findAllRecords(); });
}

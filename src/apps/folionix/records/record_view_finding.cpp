// How a record view finds and sorts.
#include "apps/folionix/records/record_bar.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "framework/mouse/cursor.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/query/quick_search.h"

namespace {

// Changes which records the collection has found and in what order, then brings the list up to
// date. Sorting goes through Reorder and finding through Find: both run a callback on the
// collection, start the list anew only if it succeeded, and call CatchUp either way. FindAnew
// wraps Find for real searches and first drops what belonged to the previous result, whereas the
// live filter calls Find directly because it only narrows that result. Two flags remember whether
// a quick search or a choice of categories is shown, and decide what can be taken back or must be
// reported.
CXString queryFor(const CXString& words, const CCollectionData& data) {
  CXString query;
  quConvertQuickSearch(words, data.GetSession(), data.GetSuperCollection(), &query);
  return query;
}

}  // namespace

// ---- Sorting

auto CRecordView::GetSorting() const -> Sorting {
  const ErrorSilencer silence;
  GUID field = IAssetTagSuperCollection::kNoSortField;
  Sorting sorting;
  // What the collection does not fill in keeps its default: unsorted, no field, ascending.
  collection_->getSorting(&sorting.mode, &field, &sorting.direction);
  if (field != IAssetTagSuperCollection::kNoSortField) sorting.field = field;
  return sorting;
}

void CRecordView::UpdateSortIndicator() {
  Sorting sorting = GetSorting();
  // The field may be remembered while it is not in force, and then no column may carry the mark.
  if (sorting.mode != SortMode::kByField) sorting.field.reset();
  list_->MarkSortColumn(sorting.field, sorting.direction);
  bar_->ShowSorting(sorting.field, sorting.direction);
}

bool CRecordView::Reorder(const std::function<bool()>& change) {
  const bool changed = change();
  if (changed) list_->BeginAnew();
  CatchUp();
  list_->VScrollTo(0, true);
  // Comes after the scroll to the top, so that a selection further down has the last word on what
  // is in sight.
  if (data_->CountSelected() > 0) list_->ShowSelection();
  UpdateSortIndicator();
  OnLayoutChanged();
  return changed;
}

bool CRecordView::SortByField(const GUID& field) {
  return Reorder([&] {
    if (field == IAssetTagSuperCollection::kNoSortField) {
      CCollectionWindow* const saved = GetSavedWindow();
      return saved ? saved->ArrangeAsSaved() : collection_->setFreesorted();
    }
    bool cancelled = false;
    // A sort that the user cancels counts as failed, which keeps SetSortDirection and SortAgain
    // from going on to change the direction.
    return collection_->setSorting_Progress(field, &cancelled) && !cancelled;
  });
}

bool CRecordView::SetSortDirection(SortDirection direction) {
  // Records that are in no order have no direction, so they are put in the order of their names.
  if (GetSorting().mode != SortMode::kByField && !SortByField(record_field_uid::kRecordName)) return false;
  return Reorder([&] { return collection_->setSortDirection(direction); });
}

void CRecordView::SortAgain() {
  const Sorting sorting = GetSorting();
  if (sorting.mode != SortMode::kByField || !sorting.field) return;
  // Catalogs are only merged when they agree on the direction, and one that has just been added ascends.
  const bool descends = sorting.direction == SortDirection::kDescending;
  if (descends) SetSortDirection(SortDirection::kAscending);
  // For descending records this makes three steps: ascend, sort by the same field, descend again.
  // If the sort fails or is cancelled, the records stay ascending.
  if (SortByField(*sorting.field) && descends) SetSortDirection(SortDirection::kDescending);
}

void CRecordView::OnColumnClicked(const GUID& field) {
  const Sorting sorting = GetSorting();
  const bool isSortColumn = sorting.mode == SortMode::kByField && sorting.field == field;
  // A click on the column in force flips it: ascending becomes descending, and descending becomes
  // ascending. Any other column is sorted by first and then ascends, even if the one before
  // descended.
  const bool descends = isSortColumn && sorting.direction == SortDirection::kAscending;
  if (isSortColumn || SortByField(field)) {
    SetSortDirection(descends ? SortDirection::kDescending : SortDirection::kAscending);
  }
}

// ---- Finding

void CRecordView::NoteLostResult() {
  if (CCollectionWindow* const window = CCollectionWindow::Containing(this)) window->NoteLostResult();
}

bool CRecordView::Find(const std::function<bool()>& find) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  const bool found = find();
  if (found) list_->BeginAnew();
  CatchUp();
  NoteLostResult();
  return found;
}

bool CRecordView::FindAnew(const std::function<bool()>& find) {
  // Cleared before the search, so it stays false even if that fails. FindRecordsOfCategories can
  // therefore set it only afterwards.
  showsCategories_ = false;
  GatherChanges();
  if (CCollectionWindow* const saved = GetSavedWindow()) saved->ForgetNew();
  return Find(find);
}

bool CRecordView::FindRecords(const std::function<bool()>& find) {
  // While the search is live, the words still narrow whatever is found, so they must stay visible
  // in the field.
  if (!bar_->IsLive()) bar_->GetSearchField()->SetWords({});
  showsQuickSearch_ = false;
  return FindAnew(find);
}

bool CRecordView::FindRecords() {
  return FindRecords([this] { return data_->FindAllRecords(); });
}

bool CRecordView::FindRecords(const CListOf<tQueryRec>& queries) {
  return FindRecords([&] { return data_->FindRecords(queries); });
}

bool CRecordView::FindRecordsOfCategories(const CListOf<tQueryRec>& queries) {
  const bool found = FindRecords(queries);
  // Categories that cover everything do not count: 40 records of 100 set the flag, 100 of 100 do
  // not.
  showsCategories_ = found && data_->CountRecords() < data_->CountTotalRecords();
  return found;
}

void CRecordView::NoteRelisted() {
  CCollectionWindow* const window = CCollectionWindow::Containing(this);
  if (window && showsCategories_) window->NoteRelisted();
}

bool CRecordView::QuickSearch(const CXString& words) {
  if (words.trimmed().isEmpty()) return FindRecords();
  const CXString query = queryFor(words, *data_);
  const bool found = FindAnew([&] {
    // Words that yield no query find nothing; blank words have already gone to FindRecords above
    // and find everything.
    if (query.isEmpty()) return collection_->findNoRecords();
    return collection_->find(query, static_cast<uint32_t>(tQueryCombine::kReplace), nullptr);
  });
  // A failed search leaves the flag as it was, because the earlier result is still the one in the
  // list.
  showsQuickSearch_ |= found;
  return found;
}

void CRecordView::TakeBackQuickSearch() {
  // An empty list tells people to come here, also when a category or the Find window has led to it.
  if (!showsQuickSearch_ && data_->CountRecords() > 0) return;
  CCollectionWindow* const saved = GetSavedWindow();
  saved ? saved->ShowSavedRecords() : FindRecords();
}

CCollectionWindow* CRecordView::GetSavedWindow() {
  CCollectionWindow* const window = CCollectionWindow::Containing(this);
  // A second record view in the same window gets null, and so sorts and finds like a view on an
  // ordinary collection.
  return window && window->IsSavedCollection() && window->GetFirstRecordView() == this ? window : nullptr;
}

bool CRecordView::ApplyLiveFilter(const CXString& words, bool anew) {
  const CXString query = queryFor(words, *data_);
  // Without a connection there is no query either.
  NoteLostResult();
  CXString current;
  // Queries are compared, not words, so typing that leads to the same query costs no new search.
  // If the current filter cannot be read, it is set again.
  if (!anew && collection_->getRecordLiveFilter(&current) && current == query) return true;
  return Find([&] { return collection_->setRecordLiveFilter(query); });
}

// How a window of served catalogs outlives the connection to their server. It stays as it is, with what the user has
// entered, until the program has logged on again; then the same panels show the same catalogs on the new connection.
// In the same way it goes on with local catalogs whose files had to be opened anew.
#include <algorithm>
#include <set>
#include <unordered_set>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/panel_row.h"
#include "apps/folionix/shell/served_catalogs.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "framework/mouse/cursor.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/saved_collection.h"
#include "model/server/server.h"
#include "platform/system/read_faults.h"

namespace {

/// A larger selection is given up.
constexpr int32_t kMostKeptSelected = 10'000;
/// Of more than these, one is noted a moment later.
constexpr int32_t kMostSelectedAtOnce = 100;
/// A larger search result gives way to all records.
constexpr int32_t kMostKeptFound = 100'000;

/// From a catalog's former number to its present one.
using NewIDs = std::map<int32_t, int32_t>;

// Pairs the two lists by position, so both must name the same catalogs in the same order; what one
// has beyond the other is ignored. Former {3, 5} and present {5, 3} give 3 to 5 and 5 to 3.
NewIDs newIDsOf(const std::vector<int32_t>& former, const std::vector<int32_t>& present) {
  NewIDs newIDs;
  for (size_t index = 0; index < std::min(former.size(), present.size()); ++index) {
    newIDs[former[index]] = present[index];
  }
  return newIDs;
}

// Changes the catalog number and keeps the record number and the order. Items of a catalog without
// a present number are dropped, so the result may be shorter. Each item is looked up once, so
// numbers that have changed places don't get mixed up.
std::vector<tRecordRec> translate(const std::vector<tRecordRec>& items, const NewIDs& newIDs) {
  std::vector<tRecordRec> translated;
  for (const tRecordRec& item : items) {
    if (const auto id = newIDs.find(item.catalogID); id != newIDs.end())
      translated.push_back({id->second, item.recordID});
  }
  return translated;
}

// Works on its own copy of the searches. Queries on all catalogs stay as they are. A search that
// loses all its queries remains as an empty one.
CMultiCatalogCollection::Searches translate(CMultiCatalogCollection::Searches searches, const NewIDs& newIDs) {
  for (CListOf<tQueryRec>& search : searches) {
    const auto isElsewhere = [&](const tQueryRec& query) {
      return query.catalogID != kAllCatalogs && !newIDs.contains(query.catalogID);
    };
    // Has to come before the loop, as at() throws for a catalog that has no present number.
    std::erase_if(search.items(), isElsewhere);
    for (tQueryRec& query : search) {
      if (query.catalogID != kAllCatalogs) query.catalogID = newIDs.at(query.catalogID);
    }
  }
  return searches;
}

/// Their present numbers, as a server that has been started anew numbers its catalogs in another way. Nothing for those
/// that it does not offer to this user now.
std::vector<std::optional<int32_t>> findAll(const shell::Documents& catalogs, CServer& server) {
  const ErrorSilencer silence;
  std::set<int32_t> offered;
  int32_t count = 0;
  server.countDatabases(&count);
  for (int32_t index = 0, id = 0; index < count; ++index) {
    if (server.getIndDatabaseInfo(index, &id, nullptr, nullptr, nullptr, nullptr)) offered.insert(id);
  }
  std::vector<std::optional<int32_t>> ids;
  // Gives one entry for each catalog, in the same order, with nothing in place of a missing one.
  // GoOnWith counts on that to find which catalogs to give up.
  for (const shell::Document& catalog : catalogs) {
    const auto id = shell::findServedCatalog(server, catalog);
    ids.push_back(id && offered.contains(*id) ? id : std::nullopt);
  }
  return ids;
}

/// The live filter and the order of a collection, to be asked for while it still has its former connection.
class Arrangement {
 public:
  explicit Arrangement(CMultiCatalogCollection& collection) {
    collection.getSorting(&mode_, &field_, &direction_);
    collection.getRecordLiveFilter(&filter_);
  }

  /// `found` are the records of `searches`, and `saved` those of a saved collection. Without them all are shown. The
  /// live filter narrows what is there, and brings that back later.
  void restore(CMultiCatalogCollection& collection, const std::optional<std::vector<tRecordRec>>& found,
               const CMultiCatalogCollection::Searches& searches,
               const std::optional<std::vector<tRecordRec>>& saved) const {
    // A search result goes before the records of the saved collection, which are shown when there
    // is none.
    if (found) {
      collection.showRecords(*found, searches);
    } else if (saved) {
      collection.showRecords(*saved);
    }
    // Without a sort field there is no order to bring back, and a frozen one is not sorted again.
    // Field and direction are set first, as the sorting goes by them.
    if (field_ != IAssetTagSuperCollection::kNoSortField && mode_ != SortMode::kFrozen) {
      bool sorted = false;
      collection.setPreferredSorting(field_);
      collection.setPreferredSortDirection(direction_);
      collection.sortIfAllowed(&sorted);
    }
    if (!filter_.isEmpty()) collection.setRecordLiveFilter(filter_);
  }

 private:
  SortMode mode_ = SortMode::kUnsorted;
  SortDirection direction_ = SortDirection::kAscending;
  GUID field_ = IAssetTagSuperCollection::kNoSortField;
  CXString filter_;
};

/// Null when one of them can't be opened.
CRefPtr<CMultiCatalogCollection> openAll(const shell::Documents& catalogs) {
  CRefPtr<CMultiCatalogCollection> opened;
  if (!CMultiCatalogCollection::createLocalMultiCatalogCollection(opened.out())) return nullptr;
  for (const shell::Document& file : catalogs) {
    const auto catalog = shell::openCatalogFile(file.path);
    // The first catalog that can't be opened or added ends the attempt and closes those before it,
    // so the caller gets all of them or none.
    if (catalog && opened->addCatalogCollection(catalog)) continue;
    opened->close();
    return nullptr;
  }
  return opened;
}

void select(CTreeView& tree, const std::vector<tRecordRec>& categories) {
  std::vector<CategoryKey> keys;
  // The key takes the record number first and the catalog number second, the other way round from
  // tRecordRec.
  for (const tRecordRec& category : categories) keys.push_back({category.recordID, category.catalogID});
  tree.GetOutline().SelectEntries(keys);
  tree.FocusSelection();
}

}  // namespace

/// What the window has only from its catalogs.
struct CCollectionWindow::ServedState {
  // Runs parallel to `catalogs`: the same index means the same catalog in both. Whoever removes an
  // entry has to remove it from both.
  std::vector<int32_t> catalogIDs;
  shell::Documents catalogs;
  // Also empty when more were selected than are kept.
  std::vector<tRecordRec> selected;
  std::vector<tRecordRec> selectedCategories;
  /// Unless they are all records.
  std::optional<std::vector<tRecordRec>> found;
  CMultiCatalogCollection::Searches searches;
  /// While the window goes on with a new connection, which may be cut before all is restored.
  std::optional<Arrangement> arrangement;
};

// Null as well for a window that is not open yet, has no server or is still connected. It is
// merely a question, so errors on the way are not reported.
CRefPtr<CServer> CCollectionWindow::GetCutOffServer() const {
  const ErrorSilencer silence;
  auto server = opened_ ? GetServer() : nullptr;
  return server && server->wasCutOff() ? server : nullptr;
}

// There are two ways to be cut off: local files are waiting to be opened anew, or the connection
// to the server is gone.
bool CCollectionWindow::IsCutOff() const { return !awaitedFiles_.empty() || GetCutOffServer() != nullptr; }

// A saved collection stands for itself. Otherwise a window that is cut off names the catalogs it
// noted, as it can't ask the present ones.
shell::Documents CCollectionWindow::GetDocuments() const {
  if (IsSavedCollection()) return {collectionFile_};
  return servedState_ && IsCutOff() ? servedState_->catalogs : GetCatalogDocuments();
}

shell::Documents CCollectionWindow::GetCatalogDocuments() const {
  shell::Documents documents;
  for (int32_t index = 0; index < CountCatalogs(); ++index) {
    documents.push_back(shell::documentOf(GetCatalogAt(index)));
  }
  return documents;
}

void CCollectionWindow::NoteServedState() {
  if (opened_ && collection_->isRemote()) NoteState();
}

// A quick note between two calls of NoteState. Up to 100 selected records are taken at once; with
// 101, an empty list is noted until NoteState takes them. An empty list is not the same as none:
// it replaces the selection in the noted state.
void CCollectionWindow::NoteSelection() {
  if (!servedState_ || IsCutOff()) return;
  const CCollectionData& data = *recordView_->GetCollectionData();
  const bool isQuick = data.CountSelected() <= kMostSelectedAtOnce;
  const ErrorSilencer silence;
  const auto selected = isQuick ? data.TakeSelectedRecords() : std::vector<tRecordRec>();
  // Taking the records may be what reveals the cut. NoteLostResult does nothing as long as the
  // connection holds.
  if (!selected) NoteLostResult();
  newSelection_ = selected.value_or(std::vector<tRecordRec>());
}

// The newer note counts, if there is one. The lists are compared in order, so the same records in
// another order don't match.
bool CCollectionWindow::HadSelected(const std::vector<tRecordRec>& records) const {
  return servedState_ && records == (newSelection_ ? *newSelection_ : servedState_->selected);
}

void CCollectionWindow::NoteLostResult() {
  if (!IsCutOff()) return;
  isResultLost_ = true;
  info::closeTexts(*this);
}

// A click while cut off gives up the former selection: the empty list makes GoOnWith restore none.
void CCollectionWindow::NoteClick() {
  if (!IsCutOff()) return;
  NoteLostResult();
  newSelection_.emplace();
  info::bringWindowsBack(*this);
}

// Collects everything in a new state and puts it in place at the very end. If the connection is
// cut on the way, the former complete state stays.
void CCollectionWindow::NoteState() {
  const ErrorSilencer silence;
  const CCollectionData& data = *recordView_->GetCollectionData();
  auto state = std::make_shared<ServedState>();
  state->catalogIDs = data.GetCatalogIDs();
  const bool sameCatalogs = servedState_ && servedState_->catalogIDs == state->catalogIDs;
  state->catalogs = sameCatalogs ? servedState_->catalogs : GetCatalogDocuments();
  // A part of them would look as if that were all.
  if (data.CountSelected() <= kMostKeptSelected) state->selected = data.GetSelectedRecords();
  state->selectedCategories = CInfoView::SelectionOf(*this, LayoutKind::kCategories);
  const int32_t count = data.CountRecords();
  // As long as foundIsNoted_ holds, the result is taken over from the former state and not fetched
  // again, which could mean up to 100,000 records.
  if (sameCatalogs && foundIsNoted_) {
    state->found = servedState_->found;
    state->searches = servedState_->searches;
  } else if (count < data.CountTotalRecords() && count <= kMostKeptFound) {
    // Reached when part of the records are shown: 500 of 2,000 are noted, while with 2,000 of
    // 2,000 `found` stays empty, which stands for all.
    state->searches = collection_->getSearches();
    state->found = collection_->getUnfilteredRecords();
    // The count above is taken with the live filter on, so it may say 50 while the search found
    // 150,000. The limit has to be checked again on the unfiltered records.
    if (state->found && std::cmp_greater(state->found->size(), kMostKeptFound)) state->found.reset();
  }
  // The connection may have been cut meanwhile.
  if (IsCutOff() || state->catalogs.size() != state->catalogIDs.size()) return;
  // These change together: the new state holds the present selection, so the quick note is
  // dropped.
  servedState_ = std::move(state);
  newSelection_.reset();
  foundIsNoted_ = true;
}

// Saves into a pack of its own and keeps it only if the connection has held until the end, so half
// a tree state never replaces a whole one.
void CCollectionWindow::NoteTreeState() {
  if (!collection_->isRemote() || IsCutOff()) return;
  const auto state = newRecordPack();
  SaveTreeState(state);
  if (!IsCutOff()) treeState_ = state;
}

void CCollectionWindow::ShowCutOff() {
  const CXString cutOff = moduleString(shell::Text::kCutOffTitle);
  const CXString title = GetTitle_Unicode();
  // Formatting with an empty title gives just what the text adds. A title that ends with it is
  // marked already, so repeated calls don't add it twice.
  if (!title.endsWith(CXString::formatted(cutOff, CXString()))) SetTitle_Unicode(CXString::formatted(cutOff, title));
  // An empty list says why it is empty.
  recordView_->GetRecordList()->DoRefresh();
}

// Without `lostEdits` each noted catalog has to be on the server, or nothing is changed and the
// answer is false. With it, missing catalogs are given up, and false comes back when none is left
// or the collection can't go on.
bool CCollectionWindow::GoOnWith(CServer& server, std::optional<CXString>* lostEdits) {
  if (!servedState_) return false;
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  // Works on a copy, so that the noted state is still whole for another attempt after a return of
  // false.
  const auto state = std::make_shared<ServedState>(*servedState_);
  // If an earlier attempt was cut midway, its arrangement is kept, as the collection may no longer
  // have the user's order and filter.
  if (!state->arrangement) state->arrangement.emplace(*collection_);
  CRefPtr<CServer> formerServer = GetServer();
  CRefPtr<CMultiCatalogCollection> former;
  std::vector<int32_t> servedIDs;
  for (const auto& id : findAll(state->catalogs, server)) {
    if (id) {
      servedIDs.push_back(*id);
      continue;
    }
    if (!lostEdits) return false;
    // The number of catalogs found so far is the position of the missing one, as those missing
    // before it are erased already. Of A, B and C without B, one is found when B's turn comes, so
    // index 1 goes, and C moves there.
    state->catalogs.erase(state->catalogs.begin() + std::ssize(servedIDs));
    state->catalogIDs.erase(state->catalogIDs.begin() + std::ssize(servedIDs));
  }
  if (servedIDs.empty() || !collection_->goOnWith(&server, servedIDs, former.out())) return false;

  const ErrorSilencer silence;
  // Has to be asked before the next line empties newSelection_. A selection made while cut off is
  // a new one and not brought back.
  const ScopedValue back(bringsSelectionBack_, !newSelection_);
  if (newSelection_) state->selected = *std::exchange(newSelection_, std::nullopt);
  const NewIDs newIDs = ShowAgain(state, [&] {
    if (CRelatedRecordsView* related = FindRelatedRecordsView()) related->GoOnWith(server, servedIDs);
  });
  // Closed only now that the panels have gone over to the present collection.
  former->close();
  if (lostEdits) info::takeOrphanedEdits(*this, lostEdits);
  // A preview that is still being decoded works with the session of the old connection.
  formerServer_ = std::move(formerServer);
  UpdateTitle();
  // Notes everything anew from the new connection, ready for the next cut. This state has no
  // arrangement, so the next attempt asks the collection for it.
  NoteServedState();
  StartJobsAnew(newIDs);
  return true;
}

void CCollectionWindow::PrepareReopening(const std::vector<CXString>& closing) {
  // With no former state NoteState has to fetch everything, and a null pointer afterwards tells
  // that it failed. The window then awaits no files.
  servedState_ = nullptr;
  NoteState();
  if (!servedState_) return;
  const auto state = std::make_shared<ServedState>(*servedState_);
  state->arrangement.emplace(*collection_);
  servedState_ = state;
  treeState_ = newRecordPack();
  SaveTreeState(treeState_);
  // Comes last: from here on IsCutOff is true, and NoteState would discard what it has collected.
  awaitedFiles_ = closing;
}

// Ends in one of three ways. With all files open, the window goes on. After a read fault it keeps
// waiting with its state untouched, so this can be called again. After another failure it stops
// waiting, drops the state and reports the error.
bool CCollectionWindow::GoOnWithFiles() {
  const auto state = servedState_;
  CRefPtr<CMultiCatalogCollection> reopened;
  CRefPtr<CMultiCatalogCollection> former;
  const platform::ReadFaults faults;
  // Holds the error back, as it is to be reported only if the files are given up.
  const SavedError failure = SavedError::of([&] {
    if (state) reopened = openAll(state->catalogs);
  });
  if (!reopened && faults.first() != 0) return false;
  awaitedFiles_.clear();
  if (!reopened) {
    servedState_ = nullptr;
    failure.report();
    return false;
  }
  collection_->goOnAs(reopened, former.out());
  const ErrorSilencer silence;
  const ScopedValue back(bringsSelectionBack_, true);
  ShowAgain(std::make_shared<ServedState>(*state), [this] { RenewRelatedRecords(); });
  former->close();
  servedState_ = nullptr;
  UpdateTitle();
  return true;
}

// Expects the collection to be on its new catalogs already, in the order of the state's, and the
// state to have an arrangement. Renumbers the state, then restores the collection and after it the
// panels, which read from it. Returns the map for those who hold former numbers.
std::map<int32_t, int32_t> CCollectionWindow::ShowAgain(const std::shared_ptr<ServedState>& state,
                                                        const std::function<void()>& renewRelatedRecords) {
  ListenForClosing();
  // Nor does the rest of what somebody is typing go to those that come back.
  if (std::exchange(isResultLost_, false)) info::closeTexts(*this);
  std::vector<int32_t> catalogIDs;
  collection_->getCatalogIDs(&catalogIDs);
  const NewIDs newIDs = newIDsOf(state->catalogIDs, catalogIDs);
  state->catalogIDs = catalogIDs;
  state->selected = translate(state->selected, newIDs);
  state->selectedCategories = translate(state->selectedCategories, newIDs);
  if (state->found) state->found = translate(*state->found, newIDs);
  state->searches = translate(state->searches, newIDs);
  // In place before anything is restored: if the connection is cut again midway, the next attempt
  // starts from present numbers and still has the arrangement.
  servedState_ = state;
  // Before getRecords below, whose records have to carry the present numbers.
  if (saved_) saved_->renumber(newIDs);
  state->arrangement->restore(*collection_, state->found, state->searches,
                              saved_ ? saved_->getRecords() : std::nullopt);

  // The information first, as it follows the selection.
  for (const CInfoView* view : CInfoView::ViewsOf(*this)) {
    view->GetContents().GoOn(translate(view->GetShownItems().ids(), newIDs));
  }
  recordView_->GoOn(state->selected);
  renewRelatedRecords();
  if (categoryView_) {
    // The tabs come first, then the state of the trees, and the selection last, as it needs the
    // current tree with its entries.
    categoryView_->finalize();
    categoryView_->UpdateTreeTabs();
    RestoreTreeState(treeState_);
    CTreeView* tree = categoryView_->GetCurrentTree();
    if (tree && !state->selectedCategories.empty()) select(*tree, state->selectedCategories);
  }
  if (const CUI_SplitView* column = splitView_->FindColumn()) {
    for (CUI_BaseView* panel : column->GetListOfSubViews()) {
      if (auto* subView = dynamic_cast<CGenericSubView*>(panel)) subView->GoOn();
    }
  }
  for (const CPreviewWindow* window : CPreviewWindow::WindowsOf(*this)) {
    COrvidPreviewView& preview = window->GetPreviewView();
    const auto& shown = preview.GetRecord();
    // Goes through a list of one or none to use the same translation. A record whose catalog was
    // given up leaves the preview empty.
    const auto translated = translate(shown ? std::vector{*shown} : std::vector<tRecordRec>(), newIDs);
    preview.GoOn(translated.empty() ? std::nullopt : std::optional(translated.front()));
  }
  JavaHost::current().FireCatalogsReopened(windowID_);
  return newIDs;
}

// Takes over what others have saved, provided this window still shows what it last had from the
// file, apart from deleted records. If a condition fails, it returns before noteShown, and a later
// call can try again.
void CCollectionWindow::ShowWhatOthersSaved() {
  const ErrorSilencer thenLater;
  std::vector<tRecordRec> shown;
  if (!saved_->haveOthersSaved() || !collection_->getFoundRecords(&shown)) return;
  const auto& former = saved_->getFormerRecords();
  std::unordered_set<tRecordRec> missing(former.begin(), former.end());
  // Crosses each shown record off, so that `missing` ends up with those no longer shown. With
  // former records 1, 2, 3 and 1, 2 shown, 3 is left and must be deleted; a shown 4 stops the
  // update. The check of `shown` therefore has to run first.
  const auto isExpected = [&](const tRecordRec& record) { return missing.erase(record) > 0; };
  const CCollectionData& data = *recordView_->GetCollectionData();
  const auto isDeleted = [&](const tRecordRec& record) { return data.IsDeleted(record); };
  if (!std::ranges::all_of(shown, isExpected) || !std::ranges::all_of(missing, isDeleted)) return;
  auto records = saved_->getRecords();
  if (!records) return;
  if (*records != former) {
    // Taken before the records are replaced and selected again afterwards. The arrangement, too,
    // is read from the collection just before it is restored.
    const std::vector<tRecordRec> selected = data.GetSelectedRecords();
    Arrangement(*collection_).restore(*collection_, std::nullopt, {}, records);
    data.SelectRecords(selected);
  }
  saved_->noteShown(std::move(*records));
}

void CCollectionWindow::Abandon() {
  // Set before closing, so that DoClose already finds it.
  lost_ = true;
  DoClose();
}

// How a window of served catalogs outlives the connection to their server. It stays as it is, with what the user has
// entered, until the program has logged on again; then the same panels show the same catalogs on the new connection.
#include <algorithm>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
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
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "framework/mouse/cursor.h"
#include "model/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"

namespace {

constexpr size_t kMostKeptSelected = 1000;
/// A larger search result gives way to all records.
constexpr int32_t kMostKeptFound = 100'000;

std::vector<tRecordRec> translate(const std::vector<tRecordRec>& items, const std::map<int32_t, int32_t>& newIDs) {
  std::vector<tRecordRec> translated;
  for (const tRecordRec& item : items) {
    if (const auto id = newIDs.find(item.catalogID); id != newIDs.end())
      translated.push_back({id->second, item.recordID});
  }
  return translated;
}

/// A server that has been started anew numbers its catalogs in another way.
std::vector<int32_t> findAll(const shell::Documents& catalogs, CServer& server) {
  const ErrorSilencer silence;
  std::vector<int32_t> ids;
  for (const shell::Document& catalog : catalogs) {
    const auto id = shell::findServedCatalog(server, catalog);
    if (!id) return {};
    ids.push_back(*id);
  }
  return ids;
}

}  // namespace

/// What only the server knows.
struct CCollectionWindow::ServedState {
  std::vector<int32_t> catalogIDs;
  shell::Documents catalogs;
  std::vector<tRecordRec> selected;
  std::vector<tRecordRec> selectedCategories;
  /// Unless they are all records.
  std::optional<std::vector<tRecordRec>> found;
};

CRefPtr<CServer> CCollectionWindow::GetCutOffServer() const {
  const ErrorSilencer silence;
  auto server = opened_ ? GetServer() : nullptr;
  return server && server->wasCutOff() ? server : nullptr;
}

bool CCollectionWindow::IsCutOff() const { return GetCutOffServer() != nullptr; }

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
  if (!opened_ || !collection_->isRemote()) return;
  const ErrorSilencer silence;
  const CCollectionData& data = *recordView_->GetCollectionData();
  auto state = std::make_shared<ServedState>();
  state->catalogIDs = data.GetCatalogIDs();
  const bool sameCatalogs = servedState_ && servedState_->catalogIDs == state->catalogIDs;
  state->catalogs = sameCatalogs ? servedState_->catalogs : GetCatalogDocuments();
  state->selected = data.GetSelectedRecords(kMostKeptSelected);
  state->selectedCategories = CInfoView::SelectionOf(*this, LayoutKind::kCategories);
  const int32_t count = data.CountRecords();
  if (sameCatalogs && foundIsNoted_) {
    state->found = servedState_->found;
  } else if (count < data.CountTotalRecords() && count <= kMostKeptFound) {
    collection_->getFoundRecords(&state->found.emplace());
  }
  // The connection may have been cut meanwhile.
  if (IsCutOff() || state->catalogs.size() != state->catalogIDs.size()) return;
  servedState_ = std::move(state);
  foundIsNoted_ = true;
}

void CCollectionWindow::NoteTreeState() {
  if (!collection_->isRemote() || IsCutOff()) return;
  const auto state = newRecordPack();
  SaveTreeState(state);
  if (!IsCutOff()) treeState_ = state;
}

void CCollectionWindow::ShowCutOff() {
  SetTitle_Unicode(CXString::formatted(moduleString(shell::Text::kCutOffTitle), GetTitle_Unicode()));
}

bool CCollectionWindow::GoOnWith(CServer& server) {
  const auto state = servedState_;
  if (!state) return false;
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  SortMode mode = SortMode::kUnsorted;
  SortDirection direction = SortDirection::kAscending;
  GUID field = IAssetTagSuperCollection::kNoSortField;
  CXString filter;
  collection_->getSorting(&mode, &field, &direction);
  collection_->getRecordLiveFilter(&filter);
  CRefPtr<CServer> formerServer = GetServer();
  CRefPtr<CMultiCatalogCollection> former;
  const std::vector<int32_t> servedIDs = findAll(state->catalogs, server);
  if (servedIDs.empty() || !collection_->goOnWith(&server, servedIDs, former.out())) return false;

  const ErrorSilencer silence;
  std::vector<int32_t> catalogIDs;
  collection_->getCatalogIDs(&catalogIDs);
  std::map<int32_t, int32_t> newIDs;
  for (size_t index = 0; index < std::min(catalogIDs.size(), state->catalogIDs.size()); ++index) {
    newIDs[state->catalogIDs[index]] = catalogIDs[index];
  }
  if (!filter.isEmpty()) {
    collection_->setRecordLiveFilter(filter);
  } else if (state->found && collection_->findNoRecords() && collection_->setFreesorted()) {
    collection_->addRecords(translate(*state->found, newIDs), nullptr, false);
  }
  if (field != IAssetTagSuperCollection::kNoSortField && mode != SortMode::kFrozen) {
    bool sorted = false;
    collection_->setPreferredSorting(field);
    collection_->setPreferredSortDirection(direction);
    collection_->sortIfAllowed(&sorted);
  }

  // The information first, as it follows the selection.
  for (const CInfoView* view : CInfoView::ViewsOf(*this)) {
    view->GetContents().GoOn(translate(view->GetShownItems().ids(), newIDs));
  }
  recordView_->GoOn(translate(state->selected, newIDs));
  if (CRelatedRecordsView* related = FindRelatedRecordsView()) related->GoOnWith(server, servedIDs);
  if (categoryView_) {
    categoryView_->finalize();
    categoryView_->UpdateTreeTabs();
    RestoreTreeState(treeState_);
    std::vector<CategoryKey> selected;
    for (const tRecordRec& category : translate(state->selectedCategories, newIDs)) {
      selected.push_back({category.recordID, category.catalogID});
    }
    if (CTreeView* tree = categoryView_->GetCurrentTree(); tree && !selected.empty()) {
      tree->GetOutline().SelectEntries(selected);
      tree->FocusSelection();
    }
  }
  if (const CUI_SplitView* column = splitView_->FindColumn()) {
    for (CUI_BaseView* panel : column->GetListOfSubViews()) {
      if (auto* subView = dynamic_cast<CGenericSubView*>(panel)) subView->GoOn();
    }
  }
  for (const CPreviewWindow* window : CPreviewWindow::WindowsOf(*this)) {
    window->GetPreviewView().GoToRecord(COrvidPreviewView::kReload);
  }
  JavaHost::current().FireCatalogsReopened(windowID_);

  former->close();
  // A preview that is still being decoded works with the session of the old connection.
  formerServer_ = std::move(formerServer);
  UpdateTitle();
  NoteServedState();
  return true;
}

void CCollectionWindow::Abandon() {
  lost_ = true;
  DoClose();
}

// How a collection window catalogs: into which catalog, with which sets, and one job after the other.
#include <set>

#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/cataloging_job.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/sets_for_cataloging.h"
#include "apps/folionix/shell/texts.h"
#include "apps/folionix/shell/write_access.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/processing_method.h"
#include "framework/windows/desktop.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "services/databases/catalog_utilities.h"
#include "ui/dialogs/generic_dialogs.h"

// Lets `setsForCataloging` look up both names, then shows the dialog only for those still marked
// `ask`. The proposals are written back before the dialog opens, so after a cancel the strings may
// already differ from what was passed in: use them only after a true answer.
bool CCollectionWindow::ResolveHandlingSetAndTemplate(ICatalog* catalog, CXString* setName, CXString* templateName) {
  auto found = shell::setsForCataloging(*collection_.get(), catalog, setName ? *setName : CXString(), *templateName);
  if (!found) return false;
  auto& [set, permissions] = *found;
  // Without a `setName` there is nowhere to put a choice, so the dialog hides the sets, and the
  // assignment after it never goes through a null pointer.
  set.ask = set.ask && setName;
  if (setName) *setName = set.name;
  *templateName = permissions.name;
  if (!set.ask && !permissions.ask) return true;

  CChooseCatalogDialogFromMCC dialog({.collection = collection_,
                                      .usage = tModificationUsage::kSetForCataloging,
                                      .fixedCatalog = catalog,
                                      .showPermissionTemplates = permissions.ask,
                                      .hideHandlingSets = !set.ask,
                                      .handlingSet = set.name});
  if (dialog.DoModalDialog() != kDialogOK) return false;
  if (set.ask) *setName = dialog.GetSelectedHandlingSet();
  if (permissions.ask) *templateName = dialog.GetSelectedPermissionTemplate();
  return true;
}

// ---- Asking for a run

gui::Result CCollectionWindow::On_WM_DROPFILES(const gui::Message& message) {
  DropFiles({message.files.begin(), message.files.end()});
  return 0;
}

// Sorts by kind at once but acts later. With one document and two other files, the two are
// cataloged first, then the window comes to the front and the document is opened.
void CCollectionWindow::DropFiles(const std::vector<std::string>& paths) {
  std::vector<std::string> documents;
  std::vector<CXString> assets;
  for (const std::string& path : paths) {
    if (shell::documentKindOf(path) == shell::DocumentKind::kOther) {
      assets.push_back(path);
    } else {
      documents.push_back(path);
    }
  }
  // Later, so that the program from which they were dragged does not wait for a dialog.
  gui::post([self = GetWeakPointer(), documents, assets] {
    // The window is locked anew for each step, as cataloging may ask the user something and the
    // window may be gone afterwards. The documents are opened even then.
    if (const auto window = self.lock()) static_cast<CCollectionWindow&>(*window).CatalogPaths(assets);
    if (documents.empty()) return;
    // Exports and queries go to the front window.
    if (const auto window = self.lock()) static_cast<CCollectionWindow&>(*window).BringToFront();
    if (CApplication* application = CApplication::Instance()) application->OpenDocuments(documents);
  });
}

// Asks about joining before the catalog and the sets are chosen. A "no" still catalogs the files;
// it only keeps them out of the saved collection.
void CCollectionWindow::CatalogChosen(std::vector<CXString> paths) {
  if (paths.empty()) return;
  const bool joins = MayJoinCollection();
  CatalogPaths(std::move(paths), kNoCategory, joins);
}

/// Asks about what people bring in from the menu.
bool CCollectionWindow::MayJoinCollection() const {
  if (!IsSavedCollection()) return true;
  const auto question = CXString::formatted(moduleString(shell::Text::kAskJoinNew), GetCollectionTitle());
  return dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
}

// Asks for the catalog only when there is something to catalog and the window is open. The choice
// is a position in the window's list, which has to be turned into the catalog ID that jobs are
// queued by.
void CCollectionWindow::CatalogPaths(std::vector<CXString> paths, int32_t categoryID, bool joinsCollection) {
  const auto index =
      paths.empty() || !opened_ ? std::nullopt : ChooseWritableCatalog(tModificationUsage::kCatalogAssets);
  int32_t catalogID = 0;
  if (index && GetCatalogAt(*index, &catalogID)) {
    CatalogPathsInto(catalogID, std::move(paths), categoryID, joinsCollection);
  }
}

void CCollectionWindow::CatalogPathsInto(int32_t catalogID, std::vector<CXString> paths, int32_t categoryID,
                                         bool joinsCollection) {
  CRefPtr<CCatalog> catalog;
  // Write access is settled before the user is asked about sets, so nobody answers a dialog for a
  // catalog that can't be changed.
  if (paths.empty() || !opened_ || !collection_->getCatalogByID(catalogID, catalog.out()) ||
      !shell::unlockForEditing(catalog->peekICatalog())) {
    return;
  }
  CatalogingOrder order{.joinsCollection = joinsCollection, .paths = std::move(paths), .categoryID = categoryID};
  if (ResolveHandlingSetAndTemplate(catalog->peekICatalog(), &order.setName, &order.templateName)) {
    QueueJob(catalogID, std::move(order));
  }
}

/// For the folder of a category, which takes what lies directly in it.
bool CCollectionWindow::CatalogAssetCollection(IAssetAccessCollection* assets, const CXString& setName,
                                               const CXString& templateName, int32_t catalogID, int32_t categoryID,
                                               std::function<void()> whenDone) {
  // Because `assets` is set, `QueueJob` does not let these records join a saved collection.
  return QueueJob(catalogID, {.assets = assets,
                              .setName = setName,
                              .templateName = templateName,
                              .categoryID = categoryID,
                              .flags = kCatalogingCategoryIsFolder,
                              .whenDone = std::move(whenDone)});
}

void CCollectionWindow::UpdateRecords(const std::vector<tRecordRec>& records, const RecordUpdate& how,
                                      std::function<void()> whenDone) {
  if (!shell::unlockForEditing(*collection_->peekIAssetTagSuperCollection(), records)) return;
  // Each job works on one catalog. Records 10 and 12 of catalog 1 and record 7 of catalog 3 make
  // two jobs, and `whenDone` is copied into both, so it can be called once for each.
  std::map<int32_t, std::vector<int32_t>> byCatalog;
  for (const tRecordRec& record : records) byCatalog[record.catalogID].push_back(record.recordID);
  for (auto& [catalogID, ids] : byCatalog) {
    QueueJob(catalogID, {.update = how, .recordIDs = std::move(ids), .whenDone = whenDone});
  }
}

// ---- The jobs

bool CCollectionWindow::AreCatalogsBusy() const {
  if (IsCataloging()) return true;
  const ErrorSilencer oneMayHaveClosed;
  // Catalogs are compared by the ID of their database, as a catalog ID counts only within one
  // window's collection.
  const auto idOf = [](ICatalog* catalog) {
    int32_t id = 0;
    return duGetDatabaseID(databaseOf(catalog), &id) ? std::optional(id) : std::nullopt;
  };
  std::set<std::optional<int32_t>> busy;
  for (const ZT_Window* window : ZT_Desktop::Instance()->GetRegularLayerList()) {
    const auto* other = dynamic_cast<const CCollectionWindow*>(window);
    if (!other) continue;
    // Waiting jobs count as well as the running one.
    for (const auto& job : other->jobs_) busy.insert(idOf(job->order().target->peekICatalog()));
  }
  // Catalogs whose ID could not be read would otherwise all be equal to each other, and make an
  // unrelated one look busy.
  busy.erase(std::nullopt);
  for (int32_t index = 0; !busy.empty() && index < CountCatalogs(); ++index) {
    const auto catalog = GetCatalogAt(index);
    if (catalog && busy.contains(idOf(catalog->peekICatalog()))) return true;
  }
  return false;
}

bool CCollectionWindow::QueueJob(int32_t catalogID, CatalogingOrder order) {
  // Also fills `order.target`, which `AreCatalogsBusy` reads from every queued job.
  if (!opened_ || !collection_->getCatalogCollectionByCatalogID(catalogID, order.target.out())) return false;
  order.catalogID = catalogID;
  order.shown = IsSavedCollection() ? CRefPtr<CMultiCatalogCollection>() : collection_;
  // What a synchronized folder brings is nobody's choice for a saved collection.
  if (saved_ && order.joinsCollection && !order.assets) order.collection = collection_;
  jobs_.push_back(std::make_unique<CatalogingJob>(std::move(order)));
  // With a size of 1 nothing was running, so the job starts here. Any other is started by
  // `OnJobDone`.
  if (jobs_.size() == 1) StartNextJob();
  // `StartNextJob` removes a job that can't begin, so an empty queue means that this one failed.
  // Behind other jobs, true says only that it waits.
  return !jobs_.empty();
}

void CCollectionWindow::StartNextJob() {
  const auto whenDone = [self = GetWeakPointer()] {
    if (const auto window = self.lock()) static_cast<CCollectionWindow&>(*window).OnJobDone();
  };
  const ZT_Application* application = ZT_Application::Instance();
  ZT_Window* owner = application ? application->GetMainFrameWindow() : nullptr;
  // The running job stays at the front until `OnJobDone` removes it. One that fails to begin gives
  // way to the next, but if the connection has been cut it is kept for `StartJobsAnew`.
  for (; !jobs_.empty() && !IsCutOff(); jobs_.pop_front()) {
    if (jobs_.front()->begin(owner, whenDone) || IsCutOff()) return;
  }
}

/// What they have already cataloged is passed over.
void CCollectionWindow::StartJobsAnew(const std::map<int32_t, int32_t>& newIDs) {
  std::vector<CatalogingOrder> orders;
  // The queue is emptied first, so that the first order queued again finds it empty and starts.
  // With `newIDs` of 2 to 5, a job for catalog 2 goes on in catalog 5; canceled jobs and those of
  // catalogs without a new ID are dropped.
  for (const auto& job : std::exchange(jobs_, {})) {
    const auto id = newIDs.find(job->order().catalogID);
    if (id == newIDs.end() || job->isCanceled()) continue;
    orders.push_back(job->takeBack());
    orders.back().catalogID = id->second;
  }
  for (const CatalogingOrder& order : orders) QueueJob(order.catalogID, order);
}

void CCollectionWindow::OnJobDone() {
  // A job whose connection was cut has not done all, and begins anew with the next one.
  if (jobs_.empty() || !jobs_.front()->isDone() || IsCutOff()) return;
  // A copy, as removing the job from the queue destroys it together with its order.
  const CatalogingOrder done = jobs_.front()->order();
  jobs_.pop_front();
  StartNextJob();
  UpdateMenus();
  // Comes last, when the queue is in order again: a job that this call adds lines up behind the
  // one just started.
  if (done.whenDone) done.whenDone();
}

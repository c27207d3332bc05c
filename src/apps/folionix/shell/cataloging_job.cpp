/*
 * Carries out a cataloging order on a thread of its own: it either catalogs assets or updates
 * existing records. The cataloger calls back for each asset, and the callback reports it to
 * listeners and gathers new records, which go to the target collection in batches. Records not yet
 * handed over stay in `added_`, from where takeBack() puts them into an order for a later job.
 * begin() must succeed before the thread runs, as it creates the environment and the progress that
 * run() relies on.
 */
#include "apps/folionix/shell/cataloging_job.h"

#include "apps/folionix/shell/java_host.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/thread/thread_action.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/progress/cataloging_progress_dialog.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/notify/cataloging_progress.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"
#include "platform/com/com_object.h"
#include "platform/system/file_system.h"

namespace {

// Least time between two batches during a run, so that a fast run doesn't change the collection
// for every single file.
constexpr std::chrono::seconds kHandOverPause{1};

class FileAssets final : public ComObject<IAssetAccessCollection> {
 public:
  /// The paths that lead nowhere are collected as errors.
  FileAssets(IAssetStoreMgr& stores, const std::vector<CXString>& paths) {
    // A path that fails leaves no gap. Of three paths with the second missing, GetCount gives 2
    // and index 1 is the third path, so indexes here don't match those of `paths`.
    for (const CXString& path : paths) {
      CInterfacePtr<IAssetAccess> asset;
      if (SUCCEEDED(stores.CreateFileAssetAccess(path, asset.out())) && asset) {
        assets_.push_back(std::move(asset));
      } else {
        uerCollectLastError(path);
      }
    }
  }

  HRESULT GetCount(int32_t* count) override {
    *count = static_cast<int32_t>(assets_.size());
    return S_OK;
  }

  HRESULT GetItem(int32_t index, IAssetAccess** asset) override {
    if (index < 0 || index >= std::ssize(assets_)) return fail(Error::kIndexOutOfRange);
    // Hands out a reference from a temporary copy, so the collection keeps its own.
    return CInterfacePtr(assets_[index]).handOut(asset);
  }

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

/// What lies inside a file, or elsewhere, goes by its name.
CXString pathOf(IAssetAccess* asset) {
  CXString path;
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  return file && SUCCEEDED(file->GetPath(&path)) ? path : cataloging::getAssetName(asset).value_or(CXString());
}

/// The records pass it on to whoever listens.
void reportAsset(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset, int32_t recordID) {
  const auto progress = method == kAssetCounted ? nullptr : queryInterface<ICatalogingProgress>(records);
  if (!progress) return;
  const CXString path = pathOf(asset);
  switch (method) {
    case kAssetCounted:
      return;
    case kAssetAdded:
      progress->assetAdded(path, recordID);
      return;
    case kAssetUpdated:
      progress->assetUpdated(path, recordID);
      return;
    case kAssetIgnored:
      progress->assetIgnored(path);
      return;
    case kAssetFailed:
      // The reason is read from the pending error, so this has to happen before anything else
      // replaces it.
      progress->assetFailed(path, describePendingError());
      return;
  }
}

/// The files that people have chosen themselves are meant for the collection, cataloged already or not. Of a folder it
/// only takes what is new.
void addKnownFiles(CAppEnv* env, const CatalogingOrder& order, std::vector<tRecordRec>* records) {
  const ErrorSilencer theRunHasToldOfThem;
  for (const CXString& path : order.paths) {
    CInterfacePtr<IAssetAccess> file;
    if (platform::isFolder(nativePath(path)) || FAILED(env->assetStoreMgr->CreateFileAssetAccess(path, file.out())) ||
        !file) {
      continue;
    }
    const auto known =
        CCataloger::recordsOfAsset(env, order.target->peekICatalog(), order.target->peekICategories(), file);
    // One file can have several records, and all of them join.
    for (const int32_t id : known.value_or(std::vector<int32_t>())) records->push_back({order.catalogID, id});
  }
}

}  // namespace

CatalogingJob::CatalogingJob(CatalogingOrder order) : CZthThread("Cataloging"), order_(std::move(order)) {
  // Records left over from an earlier job go out with the first batch of this one. An order that
  // has them needs a collection, since handOverRecords() uses it as soon as `added_` isn't empty.
  for (const int32_t id : order_.madeBefore) added_.push_back({order_.catalogID, id});
}

CatalogingJob::~CatalogingJob() {
  // Canceling first lets the run end early. The thread must have stopped before the members it
  // uses go, and the dialog must let go of `progress_`, which dies with this object.
  if (progress_) progress_->setCanceled();
  stop();
  if (dialog_) dialog_->setCatalogingProgress(nullptr);
}

bool CatalogingJob::begin(ZT_Window* owner, std::function<void()> whenDone) {
  CRefPtr<CPictaraSession> session;
  if (!order_.target->checkConsistency() || !order_.target->getPictaraSession(session.out()) ||
      !session->getAppEnv(order_.setName, order_.target->peekICatalog(), nullptr, &env_, false, kCatalogingSetKind)) {
    return false;
  }
  // All that run() reads is set before start(). Without a dialog the job runs all the same.
  whenDone_ = std::move(whenDone);
  progress_ = std::make_unique<CCatalogingProgress>(env_, order_.target->peekICatalog(),
                                                    order_.target->peekICategories(), true, nullptr);
  dialog_ = CCatalogingProgressDialog::create(owner, env_, true);
  if (dialog_) {
    dialog_->setCatalogingProgress(progress_.get());
    dialog_->SetThread(true);
  }
  return start();
}

bool CatalogingJob::isCanceled() const { return progress_ && progress_->isCanceled(); }

CatalogingOrder CatalogingJob::takeBack() {
  if (progress_) progress_->setCanceled();
  // `added_` belongs to the thread while that runs, so it is read after the stop. If ten records
  // were made and a batch of seven has gone out, the new order carries the other three.
  stop();
  CatalogingOrder rest = order_;
  rest.madeBefore.clear();
  for (const tRecordRec& record : added_) rest.madeBefore.push_back(record.recordID);
  return rest;
}

void CatalogingJob::run() {
  JavaHost::current().FireCatalogingStarted(*order_.target.get());
  {
    const ErrorCollector failures;
    order_.update ? updateRecords() : catalogAssets();
    // Picks up an error that ended the whole run, beside those collected for single files. After a
    // cancel it is left out.
    if (!progress_->isCanceled() && pendingErrorCode() != 0) uerCollectLastError();
  }
  JavaHost::current().FireCatalogingFinished(*order_.target.get());
  // Set before the post, so that `whenDone_` finds the job done.
  done_ = true;
  postToMainThread(whenDone_);
}

void CatalogingJob::catalogAssets() {
  // Ready-made assets take precedence over the paths of the order.
  CInterfacePtr<IAssetAccessCollection> assets = order_.assets;
  if (!assets) assets = makeObject<FileAssets>(*env_->assetStoreMgr.get(), order_.paths);
  CCataloger cataloger(env_, order_.target->peekICatalog(), order_.target->peekICategories());
  IAssetTagCollection* const records = order_.shown ? order_.target->peekIAssetTagCollection() : nullptr;
  cataloger.CatalogAssets(records, assets, order_.templateName, order_.flags, onAsset, this, order_.categoryID, false,
                          progress_.get());
  // What is dropped on a category is meant for that.
  const bool isForCollection = order_.collection && order_.categoryID == CCataloger::kNoCategory;
  if (isForCollection && !progress_->isCanceled()) addKnownFiles(env_, order_, &added_);
  // Sends what has gathered since the last batch, also after a cancel. A record added 0.4 seconds
  // after that batch would otherwise stay behind.
  handOverRecords();
}

void CatalogingJob::onAsset(IAssetTagCollection*, assetProcessingMethod method, IAssetAccess* asset, int32_t recordID,
                            int32_t, int32_t, void* data) {
  auto& job = *static_cast<CatalogingJob*>(data);
  // The records come from the order and not from the first parameter, because CatalogAssets() is
  // given null when nothing is shown.
  reportAsset(job.order_.target->peekIAssetTagCollection(), method, asset, recordID);
  if (job.order_.shown && method == kAssetAdded) job.order_.shown->noteJoined({job.order_.catalogID, recordID});
  if (method != kAssetAdded || !job.order_.collection) return;
  job.added_.push_back({job.order_.catalogID, recordID});
  if (std::chrono::steady_clock::now() - job.handedOver_ > kHandOverPause) job.handOverRecords();
}

// The list is cleared once the collection has taken it, so a failed batch is kept whole and grows.
// The time is noted even then: after a failure at 10.0 seconds, the next try comes with the first
// record added later than 11.0. With an empty list the collection isn't touched and may be null.
void CatalogingJob::handOverRecords() {
  // While the connection is cut, they wait for the next run.
  if (!added_.empty() && order_.collection->addRecords(added_, nullptr, false)) added_.clear();
  handedOver_ = std::chrono::steady_clock::now();
}

void CatalogingJob::updateRecords() {
  const CCatalogCollection& target = *order_.target.get();
  CCataloger cataloger(env_, target.peekICatalog(), target.peekICategories());
  const auto count = static_cast<uint32_t>(order_.recordIDs.size());
  // An error left here is still pending when run() looks for one.
  if (!cataloger.StartUpdatingAssetTags(count, order_.update->always, false, progress_.get())) return;
  CRefPtr<CPictaraSession> session;
  order_.target->getPictaraSession(session.out());
  CSelectionHelper records(session.get(), env_, target.peekICatalog(), target.peekIAssetTagCollection(),
                           target.peekICategories(), &order_.recordIDs, nullptr, false);
  // The entry points to the local `cataloger`, which has to outlive the update below.
  const CListOf<tCatalogerListEntry> catalogers{{&cataloger, env_, target.peekICatalog()}};
  order_.update->recatalog ? records.UpdateAndRecatalogSelectedAssetTags(catalogers)
                           : records.UpdateSelectedAssetTags(catalogers);
}

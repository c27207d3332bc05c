#include "apps/folionix/shell/cataloging_job.h"

#include "base/error/error_state.h"
#include "base/thread/thread_action.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/progress/cataloging_progress_dialog.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset_access.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "platform/com/com_object.h"

namespace {

class FileAssets final : public ComObject<IAssetAccessCollection> {
 public:
  /// The paths that lead nowhere are collected as errors.
  FileAssets(IAssetStoreMgr& stores, const std::vector<CXString>& paths) {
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
    return CInterfacePtr(assets_[index]).handOut(asset);
  }

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

}  // namespace

CatalogingJob::CatalogingJob(CRefPtr<CCatalogCollection> target, std::vector<CXString> paths, int32_t categoryID)
    : CZthThread("Cataloging"), target_(std::move(target)), paths_(std::move(paths)), categoryID_(categoryID) {}

CatalogingJob::~CatalogingJob() {
  if (progress_) progress_->setCanceled();
  stop();
  if (dialog_) dialog_->setCatalogingProgress(nullptr);
}

bool CatalogingJob::begin(ZT_Window* owner, std::function<void()> whenDone) {
  CRefPtr<CPictaraSession> session;
  if (!target_->checkConsistency() || !target_->getPictaraSession(session.out()) ||
      !session->getDefaultAppEnvByICatalog(target_->peekICatalog(), &env_, false, kCatalogingSetKind)) {
    return false;
  }
  whenDone_ = std::move(whenDone);
  progress_ =
      std::make_unique<CCatalogingProgress>(env_, target_->peekICatalog(), target_->peekICategories(), true, nullptr);
  dialog_ = CCatalogingProgressDialog::create(owner, env_, true);
  if (dialog_) {
    dialog_->setCatalogingProgress(progress_.get());
    dialog_->SetThread(true);
  }
  return start();
}

void CatalogingJob::run() {
  catalogPaths();
  done_ = true;
  postToMainThread(whenDone_);
}

void CatalogingJob::catalogPaths() {
  const ErrorCollector failures;
  const auto assets = makeObject<FileAssets>(*env_->assetStoreMgr.get(), paths_);
  CCataloger cataloger(env_, target_->peekICatalog(), target_->peekICategories());
  cataloger.CatalogAssets(target_->peekIAssetTagCollection(), assets, {}, 0, nullptr, nullptr, categoryID_, false,
                          progress_.get());
  if (!progress_->isCanceled() && pendingErrorCode() != 0) uerCollectLastError();
}

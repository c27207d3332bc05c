/*
 * Keeps only paths, so each `GetItem` asks the store manager to create an access, and without an
 * environment counting works but fetching fails.
 */
#include "cataloging/assets/file_asset_collection.h"

#include "model/session/app_env.h"

HRESULT CFileAssetCollection::GetCount(int32_t* count) {
  *count = static_cast<int32_t>(files_.size());
  return S_OK;
}

HRESULT CFileAssetCollection::GetItem(int32_t index, IAssetAccess** asset) {
  if (!env_ || index < 0 || index >= std::ssize(files_)) return E_FAIL;
  return env_->assetStoreMgr->CreateFileAssetAccess(files_[index], asset);
}

#include "plugins/sdk/processor/result_asset.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"

ResultAsset::ResultAsset(IAssetStoreMgr* stores, IAssetAccess* folder, const TargetFile& file) {
  // A folder names and makes a file after the asset that it is to be a copy of.
  CInterfacePtr<IAssetAccess> model;
  const StreamAssetDescription description{
      .name = file.name, .macType = file.macType, .macCreator = file.macCreator, .extension = file.extension};
  if (!stores || !folder || FAILED(stores->CreateStreamAssetAccess(description, model.out())) ||
      FAILED(folder->CopyInto(kFileAssetType, 0, model, asset_.out()))) {
    asset_.release();
  }
}

ResultAsset::~ResultAsset() {
  const ErrorSilencer quiet;
  if (asset_ && !asset_->IsContainer()) asset_->Delete();
}

CInterfacePtr<IDataStream> ResultAsset::openForWriting() const {
  CInterfacePtr<IDataStream> stream;
  if (!asset_ || FAILED(asset_->OpenDataStream(StreamMode::kWrite, stream.out()))) return nullptr;
  return stream;
}

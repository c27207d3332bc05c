#include "plugins/sdk/store/asset_file.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"

AssetFile::~AssetFile() {
  if (!isTemporary || !access) return;
  const ErrorSilencer silence;
  access->Delete();
}

bool AssetFile::takeOwn(IAssetAccess* asset) {
  const auto located = queryInterface<IWinFileAssetAccess>(asset);
  if (!located || FAILED(located->GetPath(&path))) return false;
  access = located.as<IAssetAccess>();
  return true;
}

bool AssetFile::open(IAssetStoreMgr* stores, IAssetAccess* asset) {
  if (takeOwn(asset)) return true;
  CInterfacePtr<IAssetAccess> copy;
  if (!stores || FAILED(stores->CreateTemporaryCopy(asset, IWinFileAssetAccess::kIID, copy.out()))) return false;
  access = copy;
  isTemporary = true;
  return takeOwn(copy);
}

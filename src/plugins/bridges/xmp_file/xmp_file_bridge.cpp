#include "plugins/bridges/xmp_file/xmp_file_bridge.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

std::vector<AssetPtr> xmpFilesOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  std::vector<AssetPtr> files;
  AssetPtr folder;
  CXString name;
  if (asset->IsContainer() || filter::hasExtension(asset, {"xmp"}) || FAILED(asset->GetName(&name)) ||
      asset->GetContainer(folder.out()) != S_OK || !folder) {
    return files;
  }
  const auto find = [&](const CXString& stem) {
    for (const char16_t* suffix : {u".xmp", u".XMP"}) {
      AssetPtr file;
      if (FAILED(folder->CreateChild(kFileAssetType, stem + suffix, 0, file.out())) || file->IsContainer()) continue;
      files.push_back(file);
      return;
    }
  };
  find(name);
  const size_t dot = name.view().rfind(u'.');
  if (dot != name.view().npos && dot > 0) find(CXString(name.view().substr(0, dot)));
  return files;
}

}  // namespace

HRESULT CXmpFileBridge::IsMetadataAsset(IAssetAccess*, bool* isSideFile) {
  *isSideFile = false;
  return S_OK;
}

HRESULT CXmpFileBridge::GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) {
  const auto files = xmpFilesOf(asset);
  return files.empty() ? E_FAIL : files.front().handOut(sideFile);
}

HRESULT CXmpFileBridge::GetMetadataAssets(IAssetAccess* asset, IAssetAccessCollection2* sideFiles) {
  for (const AssetPtr& file : xmpFilesOf(asset)) sideFiles->Append(file);
  return S_OK;
}

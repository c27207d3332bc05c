#include "plugins/bridges/xmp_file/xmp_file_bridge.h"

#include "base/error/error.h"
#include "base/file/companions.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

bool isForOthersAlone(IAssetAccess* xmpFile, const CXString& name) {
  constexpr uint64_t kReach = 1 << 20;
  const auto head = filter::readHead(filter::openData(xmpFile), kReach);
  return head && leavesOut({reinterpret_cast<const char*>(head->data()), head->size()}, name.toUtf8());
}

std::vector<AssetPtr> xmpFilesOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  std::vector<AssetPtr> files;
  AssetPtr folder;
  CXString name;
  if (asset->IsContainer() || filter::hasExtension(asset, {"xmp"}) || FAILED(asset->GetName(&name)) ||
      asset->GetContainer(folder.out()) != S_OK || !folder) {
    return files;
  }
  const auto isThere = [&](const CXString& child, AssetPtr& file) {
    return SUCCEEDED(folder->CreateChild(kFileAssetType, child, 0, file.out())) && !file->IsContainer();
  };
  const auto find = [&](const CXString& stem) {
    AssetPtr file;
    const bool found = isThere(stem + u".xmp", file) || isThere(stem + u".XMP", file);
    if (found) files.push_back(file);
    return found;
  };
  find(name);
  const size_t dot = name.view().rfind(u'.');
  if (dot == name.view().npos || dot == 0) return files;
  const CXString stem(name.view().substr(0, dot));
  const CXString extension(name.view().substr(dot));
  if (find(stem) && isForOthersAlone(files.back(), name)) files.pop_back();
  // People delete some of the numbered ones.
  constexpr int32_t kLongestGap = 4;
  for (int32_t number = 1, last = 0; number <= last + kLongestGap; ++number) {
    const CXString other = stem + (number < 10 ? u"_0" : u"_") + CXString(number) + extension;
    AssetPtr owner;
    if (isThere(other, owner) || find(other)) last = number;
  }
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

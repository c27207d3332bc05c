// Files and folders that the user has chosen or dropped.
#pragma once

#include <vector>

#include "base/file/path.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/store/asset_list.h"
#include "plugins/stores/file/file_access.h"

// The link itself is examined first, since following it would hide that it is one. An unresolvable
// link keeps its own path, and opening that decides.
inline CInterfacePtr<IAssetAccess> openChosenFile(IOptions* options, const CXString& chosen) {
  std::string path = nativePath(chosen);
  const auto status = platform::fileStatus(path, platform::Links::kKeep);
  if (status && status->kind == platform::FileKind::kLink &&
      file_option::isOn(options, option_id::kResolveLinkedAsset)) {
    path = platform::realPath(path).value_or(path);
  }
  return CWinFileAssetAccess::open(options, path);
}

inline CInterfacePtr<IAssetAccessCollection> newFileCollection(IOptions* options, std::vector<CXString> paths) {
  // Counted before the paths are moved into the function below. Each file is opened only when its
  // index is asked for, so a missing one affects no other.
  const auto count = static_cast<int32_t>(paths.size());
  return makeObject<CAssetListCollection>(
      AssetList{count, [options = CInterfacePtr(options), paths = std::move(paths)](int32_t index) {
                  return openChosenFile(options, paths[index]);
                }});
}

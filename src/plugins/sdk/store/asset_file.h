// The way to an asset's data for code that needs a path.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

struct IAssetStoreMgr;

/// A file that holds an asset's data. When it was made for the purpose, it is deleted with this object.
class AssetFile {
 public:
  AssetFile() = default;
  AssetFile(const AssetFile&) = delete;
  AssetFile& operator=(const AssetFile&) = delete;
  ~AssetFile();

  /// The asset's own file; false when it is none.
  bool takeOwn(IAssetAccess* asset);
  /// The asset's own file, or else a temporary copy.
  bool open(IAssetStoreMgr* stores, IAssetAccess* asset);

  CXString path;
  CInterfacePtr<IAssetAccess> access;
  bool isTemporary = false;
};

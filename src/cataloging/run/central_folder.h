// The folder into which a catalog has its assets copied, if it has one.
#pragma once

#include "cataloging/run/asset_helpers.h"

struct ICatalog;

namespace cataloging {

/// The copy of an asset and of the files that belong to it. They are deleted with this object, unless kept.
class AssetCopy {
 public:
  AssetCopy() = default;
  AssetCopy(const AssetCopy&) = delete;
  AssetCopy& operator=(const AssetCopy&) = delete;
  ~AssetCopy();

  /// Null when nothing was copied.
  IAssetAccess* asset() const { return files_.empty() ? nullptr : files_.front().get(); }
  /// The asset comes first. False for null.
  bool add(CInterfacePtr<IAssetAccess> file);
  void keep() { kept_ = true; }

 private:
  std::vector<CInterfacePtr<IAssetAccess>> files_;
  bool kept_ = false;
};

class CentralFolder {
 public:
  explicit CentralFolder(CAppEnv* env) : env_(env) {}

  /// True also when the catalog or the handling set wants no copies.
  bool find(ICatalog* catalog);
  /// A sub-asset that cannot be copied stays where it is, which is no failure.
  bool copyIfWanted(IAssetAccess* asset, bool isSubAsset, AssetCopy* copy) const;
  bool deletesSources() const { return deletesSources_; }
  void deleteSourceIfWanted(IAssetAccess* source) const;

 private:
  bool holds(IAssetAccess* asset) const;

  CAppEnv* const env_;
  CInterfacePtr<IAssetAccess> folder_;
  bool deletesSources_ = false;
  bool copiesSubAssets_ = false;
};

}  // namespace cataloging

// The copy of an asset, together with the files that belong to it.
#pragma once

#include "interfaces/catalog/catalog.h"
#include "operations/selection/asset_files.h"

/// What a file that belongs to an asset is called once the asset has a new name. Other names stay as they are.
CXString companionName(const CXString& companion, const CXString& assetName, const CXString& newAssetName);

/// A copy in the making. The asset's copy comes first and gets a name under which no foreign side file lies; the
/// companions are named after it. All are deleted with this object, unless kept. For one thread.
class AssetCopy {
 public:
  AssetCopy() = default;
  AssetCopy(const AssetCopy&) = delete;
  AssetCopy& operator=(const AssetCopy&) = delete;
  ~AssetCopy() { discard(); }

  /// Makes an empty counterpart of `source`, as `createContainedAsset` does.
  bool create(CAppEnv* env, IAssetAccess* container, IAssetAccess* source, ICatalog* catalog = nullptr,
              bool withSourceContainer = false);
  /// Fills it.
  bool copyData();
  /// Copies a file that belongs to the source.
  bool addCompanion(IAssetAccess* file);

  /// Null when nothing was made.
  IAssetAccess* asset() const { return asset_.get(); }
  void keep() { kept_ = true; }
  /// Deletes what was made, unless it is kept, and is ready for another asset.
  void discard();

 private:
  CAppEnv* env_ = nullptr;
  CInterfacePtr<ICatalog> catalog_;
  AssetPtr source_;
  AssetPtr asset_;
  AssetPtr folder_;
  std::vector<AssetPtr> companions_;
  bool kept_ = false;
};

// The folder into which a catalog has its assets copied, if it has one.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "cataloging/run/asset_helpers.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/source_removal.h"

namespace cataloging {

/// At any depth, and also where a link leads there.
bool liesBelow(CAppEnv* env, IAssetAccess* folder, IAssetAccess* asset);

class CentralFolder {
 public:
  explicit CentralFolder(CAppEnv* env) : env_(env) {}

  /// True also when the catalog or the handling set wants no copies.
  bool find(ICatalog* catalog);
  bool copiesAssets() const { return folder_ != nullptr; }
  bool holds(IAssetAccess* asset) const { return liesBelow(env_, folder_, asset); }
  /// The paths of those in it that had the number on their disk when this was first asked for.
  std::vector<std::string> filesWithNumber(uint64_t number);
  /// Whether an XMP file lies beside the photo whose copy lies beside the other one. Most programs save it anew.
  bool describeSamePhoto(const std::string& xmpFile, const std::string& copy);
  std::shared_ptr<AssetCopy> newCopy() { return std::make_shared<AssetCopy>(&carried_); }
  /// A sub-asset that cannot be copied stays where it is, which is no failure.
  bool copyIfWanted(IAssetAccess* asset, bool isSubAsset, AssetCopy* copy) const;
  /// For a run that has died between noting the copy and deleting the source. Null when there is no such copy.
  std::shared_ptr<AssetCopy> findRecordedCopy(IAssetAccess* source);
  bool deletesSources() const { return deletesSources_; }
  /// For an asset whose record is complete. Its source goes when the record is on disk.
  void deleteSourceIfWanted(const AssetCopy& copy);
  /// Deletes the sources that still wait for that. A run ends with this.
  void deleteSources();

 private:
  CAppEnv* const env_;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<IAssetAccess> folder_;
  SourceRemoval sources_{SourceRemoval::XmpFilesGo::kAfterTheirOwnTurn};
  CarriedFiles carried_;
  std::multimap<uint64_t, std::string> files_;  ///< By their numbers.
  bool deletesSources_ = false;
  bool copiesSubAssets_ = false;
};

}  // namespace cataloging

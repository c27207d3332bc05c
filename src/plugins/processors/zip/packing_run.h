// Packs assets one after the other. Those for the same archive share one draft, so the archive is written once.
#pragma once

#include <memory>

#include "base/file/companions.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/processors/zip/member_encoding.h"
#include "plugins/sdk/processor/result_asset.h"

/// One thread uses a run. What is not finished is lost.
class PackingRun {
 public:
  explicit PackingRun(IAssetStoreMgr* stores) : stores_(stores) {}

  /// Adds assets that belong together. Reports why one is not added. A cancel is a result of its own.
  PackingResult add(std::span<const PackedAsset> family, const CXString& parameters, IAssetAccess* destination);
  PackingResult add(const PackedAsset& source, const CXString& parameters, IAssetAccess* destination) {
    return add(std::span(&source, 1), parameters, destination);
  }
  /// Puts the archive in place with the members that are complete. One that was made for the run and has none goes.
  bool finish();

  /// The archive of the last asset; null when that has failed.
  CInterfacePtr<IAssetAccess> archive() const { return archive_; }
  bool isNewArchive() const { return made_.has_value(); }

 private:
  bool prepare(IAssetAccess* source, const CXString& parameters, IAssetAccess* destination);
  bool openArchive(const TargetFile& target, IAssetAccess* destination);
  bool holds(const std::string& path, const CXString& name) const;
  void reserveNames(const std::string& folder, std::span<const CXString> coming);
  std::vector<CXString> namesFor(const std::string& folder, std::span<const CXString> family);
  std::optional<CXString> nameBesideItsAsset(const std::string& folder, const CXString& xmpName) const;

  const CInterfacePtr<IAssetStoreMgr> stores_;
  CInterfacePtr<IAssetAccess> destination_;
  CXString parameters_;
  std::optional<ZipParameters> settings_;
  std::optional<ResultAsset> made_;
  CInterfacePtr<IAssetAccess> archive_;
  std::unique_ptr<ZipDraft> draft_;
  NewNames names_;
  // What the members are called, by the folder and the name of their files.
  std::map<std::pair<std::string, std::string>, std::string> packed_;
  std::map<std::pair<std::string, std::string>, std::string> reserved_;  ///< Of those that may still come.
  /// What lay in the folders when their first files came.
  std::map<std::string, std::vector<std::string>> folders_;
};

/// Nothing, with the reason reported, for wrong parameters.
std::optional<TargetFile> archiveFor(const CXString& sourceName, const CXString& parameters);

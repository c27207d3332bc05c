// The assets that a handling set refuses to catalog.
#pragma once

#include "cataloging/run/asset_helpers.h"

namespace cataloging {

using StoredReference = std::vector<uint8_t>;

std::optional<std::vector<StoredReference>> readExcludedAssetList(IOptions* options);
bool writeExcludedAssetList(IOptions* options, std::span<const StoredReference> references);

/// The list as it was at the start of a run.
class ExcludedAssets {
 public:
  /// Assets that cannot be reached are left out.
  bool buildExcludedAssetList(CAppEnv* env);
  bool isAssetExcluded(IAssetAccess* asset) const;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

/// Keeps an asset in the stored list while it is cataloged, so that one which brings the process down stays excluded.
class ProvisionalExclusion {
 public:
  explicit ProvisionalExclusion(CAppEnv* env) : env_(env) {}
  ProvisionalExclusion(const ProvisionalExclusion&) = delete;
  ProvisionalExclusion& operator=(const ProvisionalExclusion&) = delete;
  /// Removes its own entry, whatever other processes have added since.
  ~ProvisionalExclusion();

  bool addAssetToExcludedList(IAssetAccess* asset);

 private:
  CAppEnv* const env_;
  std::optional<StoredReference> entry_;
};

}  // namespace cataloging

// How the cataloging of one asset has ended, and how a run tells its caller.
#pragma once

#include <cstdint>

struct IAssetAccess;
struct IAssetTagCollection;

/// The numbers travel between processes.
enum assetProcessingMethod : int32_t {
  kAssetCounted = 0,
  kAssetAdded = 1,
  kAssetUpdated = 2,
  kAssetIgnored = 3,
  kAssetFailed = 4,
};

/// No filter runs: only the asset store fills the record.
inline constexpr uint32_t kCatalogingStoreOnly = 0x1;
/// What lies inside an asset is neither counted nor cataloged.
inline constexpr uint32_t kCatalogingNoSubAssets = 0x2;
/// The run's category takes what lies directly in the given folders, and not what their subfolders hold.
inline constexpr uint32_t kCatalogingCategoryIsFolder = 0x4;

/// `records` and `asset` are null while counting, and `recordID` is 0 unless a record was added or updated. With
/// `kAssetFailed` the reason is the thread's pending error.
using CatalogingProgressProc = void (*)(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset,
                                        int32_t recordID, int32_t processed, int32_t total, void* data);

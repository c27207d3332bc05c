// Turns an asset into a member of an archive.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "plugins/processors/zip/zip_parameters.h"
#include "plugins/sdk/zip/zip_draft.h"

struct IAssetInformation;
struct IProgress;

struct PackedAsset {
  IAssetAccess* asset;
  IAssetInformation* record = nullptr;  ///< May be null, and so may the progress.
  IProgress* progress = nullptr;
};

/// What the asset is called in an archive, unless that name is taken. Empty when it cannot be read.
CXString memberNameOf(IAssetAccess* asset);

enum class PackingResult { kAdded, kFailed, kCancelled };

/// The steps of a progress in which an asset of that size is packed.
int32_t packingSteps(uint64_t size);

/// With the member that holds the Macintosh half of the asset, where the parameters want one. Reports nothing.
PackingResult AddAssetMember(const PackedAsset& source, const CXString& name, const ZipParameters& parameters,
                             ZipDraft& archive);

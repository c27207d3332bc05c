// New content for an existing asset, which keeps its old content until all of the new one is there. Nothing here
// reports an error. One thread uses a replacement.
#pragma once

#include <optional>

#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/atomic_file.h"
#include "platform/system/temporary.h"

class AssetReplacement {
 public:
  explicit AssetReplacement(IAssetAccess* asset);

  /// Where the new content is written; not open when it cannot be.
  platform::File& file() { return atomic_ ? atomic_->file() : temporary_->file(); }
  /// Once, after the last write.
  bool commit();

 private:
  bool copyIntoAsset();

  const CInterfacePtr<IAssetAccess> asset_;
  std::optional<platform::AtomicFile> atomic_;  ///< For an asset that is a file.
  std::optional<platform::TemporaryFile> temporary_;
};

// New content for an existing asset, which keeps its old content until all of the new one is there. Nothing here
// reports an error; failures leave their reason in `errno`. One thread uses a replacement.
#pragma once

#include <optional>

#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

class AssetReplacement {
 public:
  /// Comes before the old content is read, if the new one is made from it.
  explicit AssetReplacement(IAssetAccess* asset);

  /// Where the new content is written; not open when it cannot be.
  platform::File& file() { return atomic_ ? atomic_->file() : temporary_->file(); }
  const std::string& path() const { return atomic_ ? atomic_->temporaryPath() : temporary_->path(); }
  /// Once, after the last write. Fails with ESTALE when another program has changed the asset's file meanwhile.
  bool commit();

 private:
  bool copyIntoAsset();

  const CInterfacePtr<IAssetAccess> asset_;
  std::optional<platform::AtomicFile> atomic_;  ///< For an asset that is a file.
  std::optional<platform::FileStatus> before_;  ///< Of that file.
  std::optional<platform::TemporaryFile> temporary_;
};

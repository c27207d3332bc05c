// New data for an asset, made from its present ones. One thread uses a replacement.
#pragma once

#include <optional>
#include <span>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

namespace filter {

class DataReplacement {
 public:
  /// Comes before the asset is read.
  explicit DataReplacement(IAssetAccess* asset);
  /// A file is replaced whole or not at all, and only if no other program has changed it meanwhile; an asset of another
  /// kind is written through its stream.
  bool commit(std::span<const uint8_t> bytes);

 private:
  const CInterfacePtr<IAssetAccess> asset_;
  std::optional<CXString> path_;  ///< Of a file.
  std::optional<platform::FileStatus> before_;
};

}  // namespace filter

// The errors of assets, stores and filters. Each number is also that of its message in the module's "Strings" list.
#pragma once

#include "access/access_error.h"

enum class AssetError : int32_t {
  kNoFilterModule = 85,
  kNoAssetStore = 86,
  kNoFilterSucceeded = 89,
  kNoReference = 90,
  kStoreSwitchedOff = 93,  ///< The parameter is the store's name.
  kConnectionBroken = 95,
  kNoCodec = 96,
};

namespace assets {

/// Reports an error that was kept pending once more, so that it is shown where the thread's mode asks for that.
void raisePendingError();

}  // namespace assets

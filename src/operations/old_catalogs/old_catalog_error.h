// The texts and errors of converting old catalogs. Each number is that of its text.
#pragma once

#include "base/error/error.h"

enum class OldCatalogText : int32_t { kConvertingCategories = 102, kConvertingRecords = 103 };

enum class OldCatalogError : int32_t {
  kAssetFolderMissing = 105,
  kNotAnOldCatalog = 116,
  kTooNew = 117,
  kDamaged = 52122,
  kOntoItself = 52123,
  kCannotReplace = 52124,
};

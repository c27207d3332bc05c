// What keeps other files from taking the place of a catalog.
#pragma once

#include "base/text/cxstring.h"

enum class CatalogFileError : int32_t {
  kWouldReplaceCatalog = 45254,  ///< The parameter is the path.
};

/// To be asked before a collection or an export replaces the file that may be there. Reports a catalog, and a file that
/// may be one but can't be read.
bool checkReplacesNoCatalog(const CXString& path);

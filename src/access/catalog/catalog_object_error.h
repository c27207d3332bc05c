// The errors of the catalog objects. Each number is also that of its message in the module's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class CatalogObjectError : int32_t {
  kCannotCreate = 2,  ///< The parameter names the class.
  kMissingInterface = 3,
  kNotSupported = 4,
  kBadArgument = 8,  ///< Also an object that is not bound.
  kNoRecord = 9,
  kBuiltInField = 9,
  kUnknownField = 10,
  kNoTableOrOwner = 11,
  kBadPosition = 12,
  kNoSelection = 14,
  kWrongCategoryKind = 19,
  kNotACategoryCollection = 20,
  kStringListClosed = 24,
  kCannotBecomeRelated = 29,
  kNotRelayed = 43,
  kNotAccessible = 51,
  kNoAssetReference = 90,
  kMasterNameTaken = 97,
  kMasterNotOnTop = 98,
  kConnectionLost = 118,
};

/// Whether all of these pointers are there; an error otherwise.
template <class... Pointers>
bool allGiven(const Pointers&... pointers) {
  return (... && pointers) || reportError(CatalogObjectError::kBadArgument);
}

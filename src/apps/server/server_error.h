// The errors of the server program. Each number is that of a message in its "Strings" list.
#pragma once

#include "base/error/error.h"

enum class ServerError : int32_t {
  kCannotUseFolder = 1,  ///< The parameter is the path, here and in the next one.
  kFolderInUse = 2,
  kCannotStart = 3,
  kNoPassword = 4,
  kCannotStorePassword = 5,
  kNoSuchRole = 6,
  kNoSuchCatalog = 7,
  kBelongsToAnother = 8,  ///< The parameter is `ServerText::kPathAndOwner`.
  kIsAdministrator = 9,   ///< The parameter is the user.
  kDamagedSettings = 10,  ///< The parameter is the file.
  kTwoCatalogs = 11,      ///< The parameter is `ServerText::kTwoPaths`.
};

enum class ServerText : uint32_t {
  kPathAndOwner = 100,
  kListedUnshared = 101,  ///< The parameter is the catalog's name.
  kTwoPaths = 102,
};

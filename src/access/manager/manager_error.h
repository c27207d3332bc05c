// The errors of a server's database manager, beyond those of databases and of the whole module. Each number is that of
// an entry in the module's "Strings" list.
#pragma once

#include "access/access_error.h"

enum class ManagerError : int32_t {
  kUnknownTriggerRequest = 4,
  kNoRequest = 6,
  kNoOptionsManager = 11,
  kMissingInterface = 20,
  kNotServed = 32,
  kNoSuchCatalog = 62,
  kPastTheEnd = 64,
  kNotLoggedOn = 73,
  kNoAccess = 76,
  kStopping = 77,
  kLogOnRefused = 99,
  kNotAtLocation = 506,  ///< The parameter is the path, as in all that follow.
  kCannotReadList = 3101,
  kCannotWriteList = 3102,
  kFileIsNoCatalog = 3103,
  kFileExists = 3104,
  kNoUsersCatalog = 3105,
  kCatalogNameTaken = 3106,
  kNotACatalog = 3109,
  kPathIsNoText = 3110,
};

enum class ManagerText : uint32_t {
  kServerRestarts = 499,
  kServerStops = 503,
  kServesOwnCopy = 3111,  ///< The parameters are the path of the copy and the one that was listed.
};

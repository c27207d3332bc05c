// The errors of this module. Each number is also that of its message in the module's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class AccessError : int32_t {
  kBadArgument = 6,  ///< Also a needed object that is missing.
  kNullResult = 8,
  kNotConnected = 9,
  kFieldNotFound = 10,
  kNoTarget = 14,
  kCannotLock = 15,
  kCannotCreate = 22,
  kNotAllowed = 27,  ///< The parameter is the permission or the set.
  kUnknownMessage = 42,
  kNoSuchModule = 55,    ///< Of the server's. The parameter is the name.
  kChangeRefused = 509,  ///< By a server module that gave no reason.
  kRowsReplaced = 510,   ///< Nobody knows any more what was in a row.
  kImportNeedsLogOn = 2656,
  kUnloadNeedsLogOn = 2666,
  kUnknownOptionsRequest = 3001,
};

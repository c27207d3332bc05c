// The errors that the base library shares with every module. Each number is also that of its message in the base
// library's "Strings" list. A module declares an enum of its own (`EngineError`) for the numbers of its own list.
#pragma once

#include <cstdint>

enum class Error : int32_t {
  kNone = 0,
  kUserCancel = 1,

  kListWithoutStorage = 501,
  kListCannotGrow = 502,
  kIndexOutOfRange = 503,
  kErrorObjectNotCreated = 504,
  kBadSize = 505,

  kOutOfMemory = 1000,
  kBadArgument = 1003,  ///< Also damaged data.

  kFileError = 2000,
  kFileBadParameter = 2001,
  kPathNotFound = 2004,
  kFileAccessDenied = 2006,
  kFileNotFound = 2008,
  kCannotChangeFile = 2009,
  kFileExists = 2011,
  kVolumeLocked = 2012,
  kTooManyOpenFiles = 2014,
  kReadWriteFailed = 2016,
  kDiskFull = 2018,
  kBadImageData = 2020,  ///< The parameter says what is wrong.

  kLogOnRefused = 3002,
  kCatalogNotOpen = 3003,
  kNotInitialized = 8000,
  kRecordNotFound = 8008,
  kCategoryNotFound = 8009,
  kCategoryParentNotAllowed = 12003,
  kNoMailProgram = 19084,
  kCategoryHasKids = 50114,
  kBadHashGuard = 51012,
  kNoBrowser = 61839,
  kMailNotSent = 61842,
};

/// The system error number under which a user cancel is stored and sent. It is no `errno` value.
inline constexpr int32_t kSystemErrorCancelled = 1223;

// The errors of the application classes. Each number is also that of its message in the library's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class ClassesError : int32_t {
  kBadArgument = 2,
  kPermissionDenied = 22,  ///< The parameter is the permission.
  kNotRegistered = 25,
  kUnknownPackType = 28,
  kNoHandler = 37,
  kNoUserContext = 54,
  kBadThumbnailKind = 225,
  kFieldNameNotFound = 259,
  kNotOpen = 3003,
  kForeignTrigger = 3006,
  kRecordNameNotFound = 8008,
  kCategoryNotFound = 8009,
  kBadGroupIndex = 32918,
  kSetNotFound = 33087,
  kMayNotMonitor = 45213,
  kNotAdministrator = 45214,
  kBadThumbnailSize = 45225,
  kGroupNotFound = 45240,
  kGuestEntryIsFixed = 45247,
  kUserEntryExists = 45248,
  kBadOptionPath = 52013,
};

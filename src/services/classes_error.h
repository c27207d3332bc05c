// The errors of the application classes. Each number is also that of its message in the library's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class ClassesError : int32_t {
  kBadArgument = 2,
  kPermissionDenied = 22,  ///< The parameter is the permission.
  kUnknownPackType = 28,
  kNoHandler = 37,
  kFieldNameNotFound = 259,
  kForeignTrigger = 3006,
  kRecordNameNotFound = 8008,
  kCategoryNotFound = 8009,
  kMayNotMonitor = 45213,
  kBadOptionPath = 52013,
};

// The errors of this module. Each number is also that of its message in the module's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class ComponentError : int32_t {
  kCannotOpenFile = 3,  ///< The parameter is the path.
  kOutOfRange = 10,     ///< A position, size, option or item type.
  kBadIndex = 11,       ///< Also a buffer that is too small, and a query condition that cannot be added or read.
  kBadHexText = 12,
  kCannotInitialize = 13,
  kNoMemory = 14,
  kFileRead = 15,
  kFileWrite = 16,
  kFilePosition = 17,
  kNoData = 19,  ///< The object lacks the data or the stream that it works on.
};

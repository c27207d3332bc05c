// What the ZIP store reports. The numbers are those of its messages.
#pragma once

#include "base/error/error.h"

enum class ZipError : int32_t {
  kLocked = 13,
  kUnreadable = 14,
  kTooLarge = 15,
  kDamaged = 16,
  kUnsupported = 17,
  kNeedsZip64 = 18,
  kHoldsUnsupported = 19,
  kTooManyInside = 20,
};

// The errors of the user-interface layer. Each number is also that of its message in the base library's "Strings" list,
// and each parameter is the resource's file name.
#pragma once

#include "base/error/error.h"

enum class UIError : int32_t {
  kResourceMissing = 420,
  kResourceDamaged = 421,
};

// The numbers of the base library's "Strings" list that concern Java.
#pragma once

#include "base/error/error.h"

enum class JavaError : int32_t {
  kNoJava = 2,
  kJavaFailure = 51003,  ///< The parameter is what Java says.
  kUnknownFailure = 51011,
  kNoIdentifier = 51012,
};

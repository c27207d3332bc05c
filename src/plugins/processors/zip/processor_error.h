// What the ZIP packer reports. The numbers are those of its messages.
#pragma once

#include "base/error/error.h"

enum class ZipProcessorError : int32_t {
  kNoArchive = 10,
  kBadParameters = 12,
  kNotPacked = 13,
  kWithoutPassword = 14,
};

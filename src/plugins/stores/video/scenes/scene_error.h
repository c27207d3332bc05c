// What the store of scenes reports. The numbers are those of its messages.
#pragma once

#include "base/error/error.h"

enum class SceneError : int32_t {
  kVideoUnreadable = 20,
  kNoFile = 21,
};

// The errors of assets, modules, asset actions and workers. Each number is also that of its message.
#pragma once

#include "base/error/error.h"

enum class AssetError : int32_t {
  kUnknownFormat = 218,
  kNoSuchPart = 219,
  kWorkerNotStarted = 256,
  kWorkerFailed = 257,
  kTooManyWorkers = 258,
  kNotAFile = 259,
  kNoAnswer = 260,
  kWorkerEnded = 262,
  kChannelTimedOut = 263,
  kNoConverter = 264,
  kConverterNotFound = 265,
  kNoReason = 269,
  kNotPermitted = 3006,
  kBadIndex = 32918,
  kModuleNotFound = 33087,
  kNoTemporaryFolder = 51004,
  kModuleNotActive = 51008,
  kNoDestination = 51009,
  kCatalogsOfOneName = 51019,
};

// The errors of saving, querying, importing and exporting. Each number is also that of its message.
#pragma once

#include "base/error/error.h"

enum class DataError : int32_t {
  kNoCatalog = 3003,
  kNotPermitted = 3006,
  kBadCondition = 4009,
  kRecordProtected = 19002,
  kUnknownExportFormat = 32827,
  kGroupNameTaken = 32916,
  kQuerySyntax = 45215,
  kUnknownField = 45217,
  kNoWriteBackRecord = 45221,
  kNotWrittenBack = 45224,
  kQueryItemNotFound = 45230,
  kBadBoolean = 45236,
  kBadComparison = 45239,
  kBadDate = 45253,
  kStrictCopyFailed = 46071,
  kBadExportFile = 51103,
  kCategoriesMerged = 52011,
  kValuesLeftOut = 52025,
  kCharactersLost = 52027,
  kTextsDivided = 52028,
};

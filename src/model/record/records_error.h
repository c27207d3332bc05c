// The errors of collections, records and fields. Each number is also that of its message in the library's "Strings".
#pragma once

#include "services/classes_error.h"

enum class RecordsError : int32_t {
  kCategoryDataMissing = 25,
  kDoesNotApply = 28,
  kBadPosition = 219,
  kBadAngle = 223,
  kNotOnServer = 254,
  kNoValue = 261,
  kAlreadyAMember = 266,
  kNotOpen = 3003,
  kSetNotAllowed = 3006,  ///< The parameter is the set or the action.
  kNotAPlainField = 32908,
  kModuleFieldsAreFixed = 32922,
  kUnknownModuleField = 32923,
  kMayNotChangeSettings = 45223,
  kCollectionNotOpen = 45231,
  kFieldGone = 45244,
  kAlreadyLinked = 45248,
  kMinimalSetsMissing = 52010,  ///< The parameter is the catalog's name.
};

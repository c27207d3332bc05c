// The errors of fields, categories and collection files. Each number is also that of its message.
#pragma once

#include "base/error/error.h"

enum class FieldError : int32_t {
  kNotApplicable = 28,
  kManagerMissing = 37,
  kNotPossible = 221,
  kCannotExportSubCategories = 253,
  kNoOriginal = 255,
  kCollectionIncomplete = 530,
  kNoCatalog = 3003,
  kCatalogRefused = 3006,
  kCategoryGone = 8009,
  kParentNotAllowed = 12005,
  kNoCollectionFile = 32829,
  kNoSuchField = 33087,
  kNoCatalogFields = 45221,
  kMayNotChangeSettings = 45223,
  kCollectionClosed = 45231,
  kNotOfRecord = 45232,
  kCannotCreateInRecord = 45233,
  kSpecialCategoryField = 45242,
  kDeleted = 45244,
  kEntryExists = 45248,
  kCatalogMoved = 45256,
  kOtherCatalog = 45257,
};

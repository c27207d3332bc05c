// The numbers of the category pane's strings and errors.
#pragma once

#include <cstdint>

namespace categories {

enum class Text : int32_t {
  kChooseCopyFolder = 136,
  kTabAll = 536,
  kTabCategories = 537,
  kTabKeywords = 538,
  kTabSources = 539,
  kNothingContains = 12002,
  kAskDeleteOne = 32818,
  kAskDeleteSeveral = 32819,
  kDeleteOne = 32820,
  kDeleteSeveral = 32821,
  kRelatedGoToo = 32822,
  kSelected = 40399,
  kCategory = 40401,
  kCategories = 40400,
  kOf = 40402,
  kNewCategory = 40403,
  kRelatedMark = 40404,
  kDeleting = 42071,
  kRemoving = 42073,
  kAssigning = 42074,
  kCloseCatalog = 42076,
  kExportSelected = 44106,
  kExportFileName = 46036,
  kExportFilter = 46039,
  kSearchOptions = 46100,
  kFindsAbove = 46101,
  kFindsInAll = 46102,
  kFindsBelow = 46103,
  kFindsRelated = 46104,
  kLevel = 46105,
  kCategoryName = 46106,
  kNoOriginals = 50060,
  kNoRelated = 50061,
};

enum class CategoryError : int32_t {
  kNoTemporaryFolder = 51004,
  kMasterBelowTopLevel = 52127,
  kCannotCreateFolder = 52128,
  kRenamedMeanwhile = 52129,
  kFilledMeanwhile = 52130,
};

}  // namespace categories

// The numbers of the find window's strings and errors.
#pragma once

#include <cstdint>

namespace finding {

enum class Text : int32_t {
  kLoadQueryFile = 44104,
  kSaveQueryFile = 44109,
  kNoRecordFound = 45355,
  kOneRecordFound = 45356,
  kRecordsFound = 45357,
  kFindRecordsTitle = 45358,
  kRecordQueryFolder = 45359,
  kCategoryQueryFolder = 45360,
  kFindCategoriesTitle = 45361,
  kNoCategoryFound = 45362,
  kOneCategoryFound = 45363,
  kCategoriesFound = 45364,
  kAskReplaceQuery = 46005,
  kQueryFiles = 46034,
  kQueryNameSuffix = 46066,
  kToComplexView = 47000,
  kToSimpleView = 47001,
  kFieldsButton = 47002,
  kKeywordsButton = 47003,
  kParentheses = 47004,
  kDeleteQueriesTitle = 47005,
  kDelete = 47006,
  kLoadFromFile = 47007,
  kSaveToFile = 47008,
  kQueriesButton = 47009,
  kSaveQuery = 47010,
  kReplace = 47011,
  kInsertAboveHelp = 47012,
  kInsertBelowHelp = 47013,
  kRemoveHelp = 47014,
  kSimpleViewHelp = 47015,
  kComplexViewHelp = 47016,
  kSharedQuery = 47017,
  kAskDeleteQuery = 47018,
  kAskDeleteQueries = 47019,
  kAskUnshareQuery = 47021,
  kAskDeleteShared = 47022,
  kAskReplaceChangedQuery = 47023,
};

enum class FindError : int32_t {
  kValueMissing = 47050,
  kNotANumber = 47051,
  kNotADate = 47052,
  kNotATime = 47053,
  kNoSuchEntry = 47054,
  kNoReferenceRecord = 47055,
  kMayNotReplace = 47056,
  kQueryNotSaved = 47057,
  kQueryNotDeleted = 47058,
  kFileUnreadable = 47059,
  kFileUnwritable = 47060,
  kNothingToSearch = 47061,
  kFieldNotSearchable = 47062,
  kNoSuchName = 47063,
  kNameOfOthers = 47064,
  kBadStoredLine = 51115,
};

}  // namespace finding

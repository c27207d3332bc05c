// The numbers of the information views' strings and errors.
#pragma once

#include <cstdint>

namespace info {

enum class Text : int32_t {
  kValuesDiffer = 153,
  kNoValue = 267,
  kOneItem = 602,
  kSomeCategories = 603,
  kSomeRecords = 604,
  kFieldColumn = 36009,
  kValueColumn = 36010,
  kTitleOfRecords = 36018,
  kTitleOfUnnamedRecord = 36019,
  kTitleOfRecord = 36020,
  kTitleOfCategories = 36021,
  kTitleOfUnnamedCategory = 36022,
  kTitleOfCategory = 36023,
  kAskSave = 36025,
  kAskSaveAfterChange = 36026,
  kYes = 36031,
  kNo = 36032,
  kBadDateAndTime = 36034,
  kMixed = 36035,
  kTitleSuffix = 36046,
  kBadDate = 36047,
  kBadTime = 36048,
  kSaving = 42075,
  kMandatoryMissing = 50058,
  kAskDiscardInvalid = 50059,
  kAskHowToJoin = 52146,
  kJoinBefore = 52147,
  kJoinAfter = 52148,
  kJoinReplace = 52149,
  kContained = 52161,
  kReferenced = 52162,
  kVariants = 52163,
  kAlternates = 52164,
  kVariantOf = 52165,
  kAlternateOf = 52166,
  kBadNumber = 53000,
  kSave = 53001,
  kDiscard = 53002,
  kKeepEditing = 53003,
  kSaveHelp = 53004,
  kTemplateHelp = 53005,
  kRecordSound = 53006,
  kPlaySound = 53007,
  kStopSound = 53008,
  kDeleteSound = 53009,
  kCategoriesHelp = 53010,
  kManageTemplates = 53011,
  kInformation = 53012,
  kKeywordsPrompt = 53013,
  kEditsHaveNoPlace = 53014,
  kAskCopyEdits = 53015,
  kCopy = 53016,
  kReplaceOthers = 53017,
  kAskSaveAfterRemoval = 53018,
  kFieldIsGone = 53019,
};

enum class InfoError : int32_t {
  kTooManyWindows = 555,
  kNoSoundDevice = 36016,
  kNoPictureToPaste = 51020,
  kValueNotInList = 53050,
  kRelatedCatalogNotOpen = 53051,
};

}  // namespace info

// The errors and texts of cataloging. Each number is also that of a string in the library's list.
#pragma once

#include <cstdint>

enum class CatalogingError : int32_t {
  kNoCatalogID = 28,
  kBadChoice = 32,
  kNoMetadataTemplate = 59,
  kBadThumbnailQuality = 220,
  kBadThumbnailSource = 222,
  kWrongFieldType = 8001,
  kTextNotConvertible = 8010,
  kNotCatalogedYet = 19001,
  kAssetExcluded = 19003,
  kNoLinkedValue = 19074,
  kFileUnreadable = 19090,
  kReadingFailed = 19091,
};

enum class CatalogingText : int32_t {
  kCategories = 26,
  kCentralFolder = 50,
  kSourceAssetName = 286,
  kSourceAssetRef = 287,
  kSourceAssetID = 288,
  kSourceAssetState = 294,
  kTrue = 1115,
  kFalse = 1116,
  kHoursLeft = 33004,
  kHoursAndMinutesLeft = 33005,
  kOneHourAndMinutesLeft = 33006,
  kMinutesLeft = 33007,
  kMinutesAndSecondsLeft = 33008,
  kOneMinuteAndSecondsLeft = 33009,
  kSecondsLeft = 33010,
};

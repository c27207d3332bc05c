// The numbers of the previews' strings and errors.
#pragma once

#include <cstdint>

enum class PreviewText : int32_t {
  kPreviewOf = 600,
  kThumbnailOf = 601,
  kPreview = 52100,
  kThumbnail = 52101,
  kNoPreview = 52102,
  kNothingSelected = 52103,
  kIntervalHelp = 52104,
  kViewSetHelp = 52105,
  /// Each is followed by the previous, the next and the last.
  kFirstRecord = 52136,
  kFirstCategory = 52154,
  kFirstPage = 52140,
  kPreviousPage = 52141,
  kNextPage = 52142,
  kLastPage = 52143,
  kWaitingForDisk = 52144,
};

enum class PreviewError : int32_t {
  kNoThumbnail = 51031,
  kNoPicture = 52150,
  kColorMatchingFailed = 52151,
  kUnreadable = 52152,
  kRecordDeleted = 52153,
  kFilterReason = 52158,
};

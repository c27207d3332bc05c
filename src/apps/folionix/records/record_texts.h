// The numbers of the record view's texts in the program's string list.
#pragma once

#include "base/resources/module_resources.h"

enum class RecordText : int32_t {
  kAllRecords = 40000,
  kOneRecord,
  kSomeRecords,
  kSelected,
  kEmptyCatalog,
  kEmptyCatalogAdvice,
  kNothingFound,
  kNothingFoundAdvice,
  kYes,
  kNo,
  kNothingRelated,
  kNothingRelatedAdvice,
  kRelatedRecords,

  kSearchPrompt = 40020,
  kLiveFilter,
  kLiveFilterHelp,
  kUnsorted,
  kSortBy,
  kThumbnails,
  kDetails,
  kViewSetHelp,
  kAscending,
  kDescending,
  kInformation,
  kPreview,
  kRecords,

  kOpen = 40040,
  kReveal,
  kRating,
  kLabel,
  kNone,
  kRotateLeft,
  kRotateRight,
  kUpdate,
  kCopyTo,
  kMoveTo,
  kMail,
  kExport,
  kRemove,
  kDelete,
  kNumberedLabel,
  kOpenWith,
  kOtherProgram,
  kChooseProgram,
  kDefaultPrinter,
  kAssetActions,

  kExportName = 40060,
  kAskManyPrograms,

  /// The names of the labels that a new catalog has.
  kFirstLabel = 40080,
  kLastLabel = 40087,
};

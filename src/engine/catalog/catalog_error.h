// The errors and texts of the catalog object. Each number is that of an entry in the engine's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class CatalogError : int32_t {
  kUnknownTriggerKind = 6,
  kNoMirrorConfiguration = 8,
  kMirrorTimeout = 19,
  kNotWritable = 2006,
  kNotOpen = 2009,
  kPermissionDenied = 3006,  ///< The parameter is the permission's name.
  kDamaged = 8003,
  kNoSuchRecord = 8008,
  kNoSuchCategory = 8009,
  kBadArgument = 8010,
  kBadMirrorSettings = 8011,
  kMissingInterface = 8016,
  kNoSuchField = 8028,
  kNoCategoryTree = 8032,
  kNotSupported = 8033,
  kNullPointer = 8034,
  kClosed = 8038,
  kBeingRepaired = 8054,
  kLayoutNotStored = 8057,
  kEntryWithoutText = 8058,
  kBeingCompacted = 8059,
  kNoCategoryFields = 8066,
  kParentNotAllowed = 12005,
  kCategoryNameTaken = 12007,
};

enum class CatalogText : int32_t {
  kRebuildTitle = 20,
  kRebuildingSettings = 21,
  kRebuildingTable = 22,
  kRebuildingRecords = 23,
  kJournalSetAside = 25,
  kCopyIsTorn = 26,
  kIsBeingUpdated = 27,
  kRepairTitle = 9009,
  kRepairingTables = 9010,
  kRepairingIndexes = 9011,
  kCompactTitle = 9012,
  kCopyingTables = 9015,
  kConvertTitle = 9016,
  kCopyTitle = 9017,
  kCreatingCatalog = 9018,
  kBackupTitle = 9019,
  kBuildingCategoryTree = 9026,
  kReadingCategories = 9027,
  kCheckingCategories = 9028,
  kTransferringToMirror = 9029,
  kUpdateTitle = 9032,
  kCopyPrefix = 9200,
};

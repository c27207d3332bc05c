// The errors of tables. Each number is also that of its message in the engine's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class TableError : int32_t {
  kNoCurrentUser = 6,
  kReadOnly = 2006,
  kDiskFull = 2017,
  kPermissionDenied = 3006,  ///< The parameter is the permission's name.
  kInconsistent = 8000,
  kDamaged = 8003,
  kCatalogTooLarge = 8004,
  kNotFound = 8008,
  kBadArgument = 8010,
  kMissingInterface = 8016,
  kTableExists = 8023,
  kNoSuchTable = 8024,
  kTableClosed = 8026,
  kNotificationNotOffered = 8029,
  kNotSupported = 8033,
  kFieldHasGUID = 8039,
  kFieldNotIndexed = 8049,
  kRecordsBeingChecked = 8055,
  kStringIDTaken = 8056,
  kRecordsBeingCompacted = 8060,
  kRecordsBeingReorganized = 8062,
  kTableNotEmpty = 8064,
};

enum class TableText : int32_t {
  kRecordNotCopied = 13,
  kCopyAbandoned = 14,
  kRecoveryTitle = 9022,
  kRecoveringRecords = 9023,
  kIndexingTitle = 9024,
  kBuildingIndex = 9025,
  kMirroringRecords = 9030,
  kMirroringCategories = 9031,
};

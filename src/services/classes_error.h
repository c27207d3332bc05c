// The errors of the application classes. Each number is also that of its message in the library's "Strings" list.
#pragma once

#include "base/error/error.h"

enum class ClassesError : int32_t {
  kBadArgument = 2,
  kPermissionDenied = 22,  ///< The parameter is the permission.
  kNotRegistered = 25,
  kUnknownPackType = 28,
  kDoesNotApply = 28,
  kRepairNeedsAdministrator = 36,
  kNoHandler = 37,
  kNotStarted = 37,
  kNoUserContext = 54,
  kBadThumbnailKind = 225,
  kNotOnServer = 254,
  kFieldNameNotFound = 259,
  kAlreadyAMember = 266,
  kNotOpen = 3003,
  kForeignTrigger = 3006,
  kNoPermittedSet = 3006,
  kServerTooOld = 3015,
  kRecordNameNotFound = 8008,
  kCategoryNotFound = 8009,
  kBadIndex = 32918,
  kNameNotFound = 33087,  ///< The parameter is the name, as of a set or a user.
  kMayNotMonitor = 45213,
  kNotAdministrator = 45214,
  kEmptyCatalogName = 45222,
  kMayNotChangeSettings = 45223,
  kBadThumbnailSize = 45225,
  kCannotBackUp = 45226,
  kReadOnlyCatalog = 45227,
  kNotUnlocked = 45228,
  kCatalogLocked = 45229,
  kCollectionNotOpen = 45231,
  kGroupNotFound = 45240,
  kNoServedCatalog = 45246,
  kGuestEntryIsFixed = 45247,
  kUserEntryExists = 45248,
  kSessionNotStarted = 45251,
  kMinimalSetsMissing = 52010,
  kBadOptionPath = 52013,
  kSetNotPermitted = 52018,
};

// The errors and texts of layouts and database managers, beyond those of the whole module. Each number is that of an
// entry in the module's "Strings" list.
#pragma once

#include "access/access_error.h"

enum class DatabaseError : int32_t {
  kSelfTestFailed = 1,  ///< The parameter is the step.
  kComponentNotCreated = 2,
  kBuiltInField = 9,
  kNoSuchField = 13,
  kUnbound = 14,
  kUnknownLayoutKind = 18,
  kMissingInterface = 20,
  kBadFieldIndex = 21,
  kLayoutClosed = 25,
  kNoFreeFieldID = 26,
  kCatalogNotOnServer = 32,
  kNotAccessible = 51,
  kNoCategories = 58,
  kOtherKindOfTable = 65,
  kEngineNotInstalled = 67,
  kNoEngineOfThatName = 70,  ///< The parameter is the name.
  kNoEngine = 71,
  kUnknownFileKind = 72,
  kAdministratorStays = 79,
  kFieldExists = 84,
  kSettingsChangedMeanwhile = 107,
  kCatalogReadOnly = 1030,
};

enum class DatabaseText : int32_t {
  kCategoriesField = 46,
  kRelatedSubAssetsField = 1013,
  kRelatedMasterAssetsField = 1014,
  kLabelField = 1015,
  kRatingField = 1016,
  kAutoSyncTemplateField = 1025,

  // Served catalogs
  kWaitingForClients = 78,
  kAdministratorIsReplaced = 80,
  kNamelessCatalog = 106,
  kDisconnectNotice = 500,  ///< The parameters are the catalog, the minutes that are left and a message.
  kServerNoticeTitle = 501,
  kServerHasClosed = 502,    ///< The parameter is the catalog.
  kAskFormerAddress = 1031,  ///< The parameters are the server's name and its number.
  kClosesNowNotice = 508,    ///< The parameters are the catalog and a message.

  // The users catalog
  kProviderField = 47,
  kBuiltInProvider = 48,
  kSystemAccountProvider = 49,
  kPasswordOptionsField = 50,
  kPasswordChangedField = 52,
  kLoginNameField = 53,
  kExpiryDateField = 54,
  kPasswordField = 59,
  kActiveField = 1010,
  kUserIDField = 1012,
  kCategoryQueryField = 1020,
  kRecordQueryField = 1021,
  kQueryFlagsField = 1022,
  kCategoryQueryFlagsField = 1023,
  kRecordQueryFlagsField = 1024,
  kFirstNameField = 1026,
  kMiddleNameField = 1027,
  kLastNameField = 1028,
};

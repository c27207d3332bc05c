// The numbers of the shell's strings and errors.
#pragma once

#include <cstdint>

namespace shell {

enum class Text : int32_t {
  kSaveConverted = 99,
  kConvertedName = 100,
  kChooseOldCatalog = 101,
  kNotAllConverted = 238,
  kOldCatalogFiles = 46008,
  kAskConvertUsers = 52167,
  kAbout = 41000,
  kDefaultCatalogName = 41001,
  kReadOnlyTitle = 41002,
  kChooseFiles = 41003,
  kChooseFolder = 41004,
  kOpenCollection = 41005,
  kSaveCollection = 41006,
  kImportRecords = 41007,
  kImportCategories = 41008,
  kExportRecords = 41009,
  kExportCategories = 41010,
  kCollectionFiles = 41011,
  kRecordFiles = 41012,
  kCategoryFiles = 41013,
  kAllFiles = 41014,
  kAskRepair = 41015,
  kAskCompact = 41016,
  kAskStopCataloging = 41017,
  kToolbarTitle = 41018,
  kOpenCatalog = 41019,
  kCatalogFiles = 41020,
  kAskImport = 41021,
  kAskCopyRecord = 41022,
  kAskCopyRecords = 41023,
  kBackupFiles = 41024,
  kNothingOpen = 41025,
  kNothingOpenAdvice = 41026,
  kCatalogIsLocked = 41027,
  kWrongPassword = 41028,
  kServedCatalogs = 41029,
  kAddCatalog = 41030,
  kEditsAreLost = 41031,
  kCutOffTitle = 41040,
  kAskLogOnAgain = 41041,
  kTryAgain = 41042,
  kCloseWindows = 41043,
  kCutOff = 41044,
  kWorkWasCutOff = 41045,
  kViewSetNamed = 41046,
  kNotSaved = 41047,  ///< The parameters of these two are a name and the reason.
  kSavedLater = 41048,
  kNeverSaved = 41063,  ///< The same parameters.
  kOpenedAnew = 41064,
  kDiscardChanges = 41049,
  kPasswordsDiffer = 41061,
  kAskRecover = 41062,
  kAskLeaveOut = 41065,
  kAskTakeIn = 41066,
  kAskReorder = 41067,
  kAlsoReorders = 41068,  ///< Follows one of the two before it.
  kAskLeaveClosed = 41069,
  kAskJoinAll = 41070,
  kCopyNotShared = 41071,
  kOrderPasses = 41072,
  kDontShowAgain = 41073,
  kAskKeepFormer = 41074,
  kOnlyNewCollection = 41075,
  kBothCollections = 41076,
  kImportedInPart = 41080,
  kCatalogFileGone = 41050,
  kSaveCopy = 41051,
  kCatalogHasClosed = 41032,
  kCatalogOnServer = 41033,  ///< The parameters are their names.
  kCatalogInFile = 41034,    ///< The same.
  kRunQueryFile = 47020,
  kQueryFiles = 46034,
  kManageViewSets = 32999,
  kCloseView = 46089,
};

enum class ShellError : int32_t {
  kFileMissing = 41500,
  kNotACatalog = 41501,
  kCatalogInUse = 41502,
  kCatalogReadOnly = 41503,
  kNoCatalogToImportInto = 41504,
  kFileUnreadable = 41505,
  kRecordsNotCopied = 41506,
  kForeignRecordsLeftOut = 41507,
  kNotServedAnyMore = 41508,
  kServerDoesNotAnswer = 41509,
  kCannotBeRead = 41510,
};

}  // namespace shell

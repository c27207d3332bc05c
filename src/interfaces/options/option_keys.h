// The shape of the options tree:
//
//   /SSET/<kind>                 the shared sets of a kind
//   /USRS/[UUID]:[key]/<kind>    those of one user
#pragma once

#include "platform/com/four_cc.h"

/// Every kind is a list of named sets, but for the module preferences, whose entries have a module ID.
namespace set_kind {
inline constexpr FourCC kModulePreferences = "MoPr"_fcc;
inline constexpr FourCC kRecordView = "RCVW"_fcc;
inline constexpr FourCC kCategoryView = "CTVW"_fcc;
inline constexpr FourCC kAssetHandling = "AHST"_fcc;
inline constexpr FourCC kAssetAction = "AASt"_fcc;
inline constexpr FourCC kRecordQuery = "RQry"_fcc;
inline constexpr FourCC kCategoryQuery = "CQry"_fcc;
inline constexpr FourCC kMetadataTemplate = "MDTL"_fcc;
inline constexpr FourCC kPrint = "PrtS"_fcc;
inline constexpr FourCC kPermissionTemplate = "PeTL"_fcc;
inline constexpr FourCC kCollection = "Cols"_fcc;
inline constexpr FourCC kSchedulerJob = "Schd"_fcc;
inline constexpr FourCC kRecordFilter = "RecF"_fcc;
inline constexpr FourCC kWorkspace = "WrkS"_fcc;
}  // namespace set_kind

namespace option_key {
inline constexpr FourCC kSharedSets = "SSET"_fcc;
inline constexpr FourCC kUsers = "USRS"_fcc;

// Beside these two in what `getOptions` answers.
inline constexpr FourCC kCurrentUserName = "CUSR"_fcc;
inline constexpr FourCC kCurrentUserID = "CUID"_fcc;
inline constexpr FourCC kChangeCounter = "TIME"_fcc;

// In a user's pack.
inline constexpr FourCC kUserID = "UUID"_fcc;
inline constexpr FourCC kUserName = "UNam"_fcc;
inline constexpr FourCC kRecentValues = "MLRU"_fcc;

// In the entries of a kind.
inline constexpr FourCC kSetName = "SNam"_fcc;
inline constexpr FourCC kIsDefault = "IDEF"_fcc;
inline constexpr FourCC kModuleID = "UID "_fcc;

// In a collection set. One with an original stands for that set's collection, and owns no file.
inline constexpr FourCC kCollectionFlags = "Flgs"_fcc;
inline constexpr FourCC kCollectionOriginal = "Orig"_fcc;
inline constexpr FourCC kCollectionFile = "File"_fcc;

// The groups of the application's own preferences.
inline constexpr FourCC kDisplayGroup = "SDis"_fcc;
inline constexpr FourCC kGeneralGroup = "SOpG"_fcc;
inline constexpr FourCC kSearchGroup = "SSea"_fcc;
}  // namespace option_key

inline constexpr int32_t kCollectionIsAutomatic = 1;
/// Inside the shared folder or a user's.
inline constexpr char kCollectionsFolderName[] = "Collections";

inline constexpr char16_t kApplicationModuleID[] = u"com.orvid.application.pictara";
/// The user whom a server keeps its own options under, and the one whose options new users start with.
inline constexpr char16_t kServerUserName[] = u".__PictaraServer";
inline constexpr char16_t kDefaultUserName[] = u"DefaultUser";

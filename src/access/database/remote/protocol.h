// The messages between the proxy of a served catalog and its stub. Changes of categories, which collections send too,
// are in access/remote/category_protocol.h.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

namespace database_message {

/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = "TGLS"_fcc;

// State and identity
inline constexpr int32_t kIsAccessible = "Acce"_fcc;  ///< Also a notice, with the new state.
inline constexpr int32_t kIsReadOnly = "RDOL"_fcc;
inline constexpr int32_t kIsDamaged = "DMGD"_fcc;  ///< Also a notice.
inline constexpr int32_t kGetContainerMark = "BWSB"_fcc;
inline constexpr int32_t kHasPassword = "HPWD"_fcc;
inline constexpr int32_t kGetPassword = "GPWD"_fcc;
inline constexpr int32_t kSetPassword = "SPWD"_fcc;
inline constexpr int32_t kRemovePassword = "CPWD"_fcc;
inline constexpr int32_t kGetName = "GTNM"_fcc;
inline constexpr int32_t kSetName = "STNM"_fcc;
inline constexpr int32_t kGetLocation = "GLOC"_fcc;
inline constexpr int32_t kGetFileRef = "GFPa"_fcc;
inline constexpr int32_t kGetStoredProperties = "GCPR"_fcc;
inline constexpr int32_t kSetStoredProperties = "SCPR"_fcc;
inline constexpr int32_t kGetSettings = "gPrp"_fcc;
inline constexpr int32_t kSetSettings = "sPrp"_fcc;
inline constexpr int32_t kGetUserPermissions = "GUPM"_fcc;
inline constexpr int32_t kSetUserPermissions = "SUPM"_fcc;
inline constexpr int32_t kGetGroups = "GGRP"_fcc;
inline constexpr int32_t kSetGroups = "SGRP"_fcc;
inline constexpr int32_t kMakeTableName = "VFTN"_fcc;
inline constexpr int32_t kGetCommandsClass = "gDBS"_fcc;
inline constexpr int32_t kGetActivity = "SAct"_fcc;

// Maintenance
inline constexpr int32_t kCanCompact = "CCML"_fcc;
inline constexpr int32_t kCompact = "COML"_fcc;
inline constexpr int32_t kCanRepair = "CREL"_fcc;
inline constexpr int32_t kRepair = "RELR"_fcc;
inline constexpr int32_t kCanRebuild = "CREB"_fcc;
inline constexpr int32_t kRebuild = "RBLD"_fcc;
inline constexpr int32_t kCanBackup = "CBKP"_fcc;
inline constexpr int32_t kBackup = "BkUp"_fcc;
inline constexpr int32_t kStoreDefaultLayout = "PrmD"_fcc;
inline constexpr int32_t kResetDefaultLayout = "RstD"_fcc;

// Parts of the catalog, each answered with an object of its own
inline constexpr int32_t kOpenTable = "GTBL"_fcc;
inline constexpr int32_t kCreateTable = "CTBL"_fcc;
inline constexpr int32_t kCreateFieldTable = "NTFL"_fcc;  ///< Whose fields have GUIDs, display names and properties.
inline constexpr int32_t kOpenStringList = "GTST"_fcc;
inline constexpr int32_t kCreateStringList = "NTST"_fcc;
inline constexpr int32_t kOpenIDPairs = "GIDP"_fcc;
inline constexpr int32_t kCreateIDPairs = "NIDL"_fcc;
inline constexpr int32_t kDeleteTable = "DLTB"_fcc;
inline constexpr int32_t kNewRecordBrowser = "NRBW"_fcc;
inline constexpr int32_t kNewCollection = "NCOL"_fcc;
inline constexpr int32_t kFindHiddenAssets = "FHAs"_fcc;  ///< Which of these files hidden records show.
inline constexpr int32_t kHasHiddenRecord = "HHRc"_fcc;   ///< Whether one shows this very file.
inline constexpr int32_t kHasDialog = "GhPD"_fcc;
inline constexpr int32_t kOpenDialog = "PDCC"_fcc;

// The catalog's other clients
inline constexpr int32_t kCountClients = "CCLT"_fcc;
inline constexpr int32_t kFindAdministrator = "GAID"_fcc;
inline constexpr int32_t kGetClient = "gCli"_fcc;
inline constexpr int32_t kDisconnectAll = "DiCl"_fcc;  ///< Also the notice that asks a client to leave.
inline constexpr int32_t kDisconnectClient = "DiID"_fcc;
inline constexpr int32_t kDisconnectUser = "DiNm"_fcc;
inline constexpr int32_t kClose = "CLOS"_fcc;

// Sent by the server itself
inline constexpr int32_t kPing = "Shut"_fcc;
inline constexpr int32_t kCommitForShutdown = "ShuI"_fcc;

// Server modules
inline constexpr int32_t kTextToModule = "SMMe"_fcc;
inline constexpr int32_t kDataToModule = "SMM2"_fcc;

// The changes of a mirrored catalog
inline constexpr int32_t kBeginMirrorReload = "bIMr"_fcc;
inline constexpr int32_t kEndMirrorReload = "eIMr"_fcc;
inline constexpr int32_t kAddMirrorEntry = "aTEn"_fcc;
inline constexpr int32_t kUpdateMirrorEntry = "uTEn"_fcc;
inline constexpr int32_t kDeleteMirrorEntry = "dTEn"_fcc;
inline constexpr int32_t kCountMirrorEntries = "cRec"_fcc;
inline constexpr int32_t kGetMirrorEntry = "gRec"_fcc;

// Notices
inline constexpr int32_t kNameChanged = "CHNM"_fcc;
inline constexpr int32_t kPasswordChanged = "CHWP"_fcc;
inline constexpr int32_t kPropertiesChanged = "CHCP"_fcc;
inline constexpr int32_t kUserPermissionsChanged = "CUPM"_fcc;

}  // namespace database_message

/// A yes or no is answered under the key that equals the question's message code, unless it has one here.
namespace database_key {

inline constexpr FourCC kCanRepair = "CREP"_fcc;
inline constexpr FourCC kHasDialog = "HPrD"_fcc;
inline constexpr FourCC kPassword = "PSWD"_fcc;
inline constexpr FourCC kName = "DBNM"_fcc;
inline constexpr FourCC kLocation = "LOCT"_fcc;
inline constexpr FourCC kHasFileRef = "HvFP"_fcc;
inline constexpr FourCC kFileRef = "FRef"_fcc;
inline constexpr FourCC kTable = "TBNM"_fcc;
inline constexpr FourCC kQuery = "MURY"_fcc;
inline constexpr FourCC kFields = "FLID"_fcc;
inline constexpr FourCC kUnfiltered = "CFAL"_fcc;
inline constexpr FourCC kAssets = "Asts"_fcc;
inline constexpr FourCC kDialogClass = "PDCl"_fcc;
inline constexpr FourCC kCommandsClass = "DBSe"_fcc;
inline constexpr FourCC kBackupPath = "SBkp"_fcc;
inline constexpr FourCC kBackupOptions = "OBkp"_fcc;

inline constexpr FourCC kClientCount = "CCLT"_fcc;
inline constexpr FourCC kAdministratorCount = "ACLT"_fcc;
inline constexpr FourCC kOtherCount = "OCLT"_fcc;  ///< Those who must leave before the asking user has it alone.
inline constexpr FourCC kAdministratorID = "AdID"_fcc;
inline constexpr FourCC kIsAdministrator = "IsAd"_fcc;
inline constexpr FourCC kClientIndex = "ClIx"_fcc;
inline constexpr FourCC kClientID = "CnID"_fcc;
inline constexpr FourCC kUserName = "USNM"_fcc;
inline constexpr FourCC kHost = "HosN"_fcc;
inline constexpr FourCC kDelay = "DCTM"_fcc;  ///< In seconds.
inline constexpr FourCC kNotice = "DCMS"_fcc;

inline constexpr FourCC kModule = "SMCl"_fcc;
inline constexpr FourCC kModuleMessage = "SMMs"_fcc;
inline constexpr FourCC kModuleParameter = "SMPa"_fcc;
inline constexpr FourCC kModuleReply = "SMRp"_fcc;

}  // namespace database_key

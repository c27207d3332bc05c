// The messages between the proxy of a server's database manager and that manager.
#pragma once

#include "platform/com/four_cc.h"

namespace manager_message {

inline constexpr int32_t kIsAlive = "Aliv"_fcc;
inline constexpr int32_t kListDatabases = "GDBs"_fcc;
inline constexpr int32_t kOpenDatabase = "IDDB"_fcc;
inline constexpr int32_t kGetCommandsClass = "GSCl"_fcc;
inline constexpr int32_t kGetShared = "GShr"_fcc;
inline constexpr int32_t kSetShared = "SShr"_fcc;
inline constexpr int32_t kGetWebShared = "GWSh"_fcc;
inline constexpr int32_t kSetWebShared = "SWSh"_fcc;
inline constexpr int32_t kFindLocation = "DGID"_fcc;  ///< As IPersistence saves it.
inline constexpr int32_t kFindPath = "IDoL"_fcc;

// New catalogs
inline constexpr int32_t kAddNew = "NWDS"_fcc;
inline constexpr int32_t kAddExisting = "ADDS"_fcc;
inline constexpr int32_t kAddFromBackup = "ABKS"_fcc;
inline constexpr int32_t kAddCopy = "ADCS"_fcc;
inline constexpr int32_t kCopy = "CPDS"_fcc;
inline constexpr int32_t kCountEngines = "CTSl"_fcc;
inline constexpr int32_t kGetEngine = "InSl"_fcc;

// The server's other managers, each answered with an object of its own
inline constexpr int32_t kOpenOptions = "GOPT"_fcc;
inline constexpr int32_t kOpenAssetStoreMgr = "GASM"_fcc;
inline constexpr int32_t kOpenFilterMgr = "GFTM"_fcc;
inline constexpr int32_t kOpenOptionsMgr = "GOMr"_fcc;
inline constexpr int32_t kOpenAuthenticationMgr = "GAMr"_fcc;
inline constexpr int32_t kOpenFileManager = "GFMr"_fcc;
inline constexpr int32_t kNewSuperCollection = "GSuC"_fcc;

// The user
inline constexpr int32_t kGetUserContext = "GUCx"_fcc;
inline constexpr int32_t kIsAdministrator = "AsAd"_fcc;
inline constexpr int32_t kChangePassword = "ChPW"_fcc;

inline constexpr int32_t kGetWebURLs = "WURL"_fcc;
inline constexpr int32_t kSendToModule = "PlMs"_fcc;
/// Registers for notices; see access/remote/registration.h.
inline constexpr int32_t kRegistration = "IDTL"_fcc;

/// A notice: how busy the server is.
inline constexpr int32_t kActivity = "UpAc"_fcc;

}  // namespace manager_message

namespace manager_key {

inline constexpr FourCC kDatabases = "DBLs"_fcc;

// What a user is told of a catalog
inline constexpr FourCC kDatabaseID = "DBID"_fcc;
inline constexpr FourCC kName = "Name"_fcc;
inline constexpr FourCC kDamaged = "Dama"_fcc;
inline constexpr FourCC kUserRights = "UPer"_fcc;
inline constexpr FourCC kIsAdministrator = "IsAd"_fcc;
inline constexpr FourCC kIsGuest = "IsGu"_fcc;
inline constexpr FourCC kShared = "Shar"_fcc;
inline constexpr FourCC kWebShared = "WShr"_fcc;

inline constexpr FourCC kLocation = "Spec"_fcc;
inline constexpr FourCC kTemplate = "STpl"_fcc;
inline constexpr FourCC kBackup = "SBkp"_fcc;
inline constexpr FourCC kMayReplace = "Repl"_fcc;
inline constexpr FourCC kEngineClass = "SCls"_fcc;
inline constexpr FourCC kEngineName = "SNam"_fcc;
inline constexpr FourCC kEngineIndex = "SIdx"_fcc;
inline constexpr FourCC kEngineCount = "SCnt"_fcc;
inline constexpr FourCC kPath = "LOCT"_fcc;

inline constexpr FourCC kOldPassword = "OdPW"_fcc;
inline constexpr FourCC kNewPassword = "NwPW"_fcc;

inline constexpr FourCC kModule = "SMCl"_fcc;
inline constexpr FourCC kModuleData = "MDat"_fcc;
inline constexpr FourCC kActivity = "Acti"_fcc;

}  // namespace manager_key

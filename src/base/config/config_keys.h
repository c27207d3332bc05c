// The settings of the configuration files, with the names of the preferences that hold them:
//
//   const int32_t threads = config::kThreads.integer();
//
// Time-outs and intervals are in seconds. Safe to use from any thread.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string_view>

#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"

namespace config {

struct Key {
  /// Of its element in the file.
  std::string_view name;
  std::string_view preference;
  /// Null for an integer setting.
  const char* defaultText = nullptr;
  int32_t defaultInteger = 0;
  int32_t lowest = 0;
  int32_t highest = 0;

  bool isText() const { return defaultText != nullptr; }

  /// The current value, else the default.
  CXString text() const;
  int32_t integer() const;
};

constexpr Key integerKey(std::string_view name, std::string_view preference, int32_t defaultValue, int32_t lowest,
                         int32_t highest = std::numeric_limits<int32_t>::max()) {
  return {name, preference, nullptr, defaultValue, lowest, highest};
}

inline constexpr Key kAdministrator{"Administrator", "{CF239C00-95B6-11d3-A72C-0080AD783065}", "pictara"};
/// The hash of the password, or the digest that an older version stored.
inline constexpr Key kAdministratorPassword{"AdministratorPassword", "{40884B10-D7F7-11d3-9F7F-0080AD783050}", ""};
inline constexpr Key kGuest{"Guest", "{FEA1CFE1-D1C0-4161-A52F-D65535AB5FB4}", ""};
inline constexpr Key kPortNumber = integerKey("PortNumber", "{CF239C04-95B6-11d3-A72C-0080AD783065}", 9287, 1, 65535);
inline constexpr Key kCacheSize = integerKey("CacheSize", "{CF239C02-95B6-11d3-A72C-0080AD783065}", 32, 1, 2047);
inline constexpr Key kClientAnswerTimeout =
    integerKey("ClientAnswerTimeout", "{CF239C06-95B6-11d3-A72C-0080AD783065}", 60, 1);
inline constexpr Key kClientIdleTimeout =
    integerKey("ClientIdleTimeout", "{CF239C07-95B6-11d3-A72C-0080AD783065}", 86400, 1);
inline constexpr Key kDisconnectClientTimeout =
    integerKey("DisconnectClientTimeout", "{CF239C08-95B6-11d3-A72C-0080AD783065}", 5, 1);
inline constexpr Key kConnectTimeout = integerKey("ConnectTimeout", "{CF239C09-95B6-11d3-A72C-0080AD783065}", 60, 1);
inline constexpr Key kWaitOnShutdown = integerKey("WaitOnShutdown", "{CF239C0A-95B6-11d3-A72C-0080AD783065}", 60, 1);
inline constexpr Key kLocalAddresses{"LocalAddresses", "{D96F9A37-53FA-486e-ACE3-5967A673C237}", ""};
inline constexpr Key kThreads = integerKey("Threads", "{6CF23021-1C90-4a04-835E-1F91126FFD9D}", 4, 1, 50);
inline constexpr Key kOracleIndexSync = integerKey("OracleIndexSync", "{6CF23022-1C90-4a04-835E-1F91126FFD9D}", 30, 0);
inline constexpr Key kOracleSessionMaxTimeToLive =
    integerKey("OracleSessionMaxTimeToLive", "{ABAC2AAA-177A-4264-940E-1EEA80DB9112}", 300, 1);
inline constexpr Key kOracleLastSessionMaxTimeToLive =
    integerKey("OracleLastSessionMaxTimeToLive", "{ABAC2AAB-177A-4264-940E-1EEA80DB9112}", 600, 1);
inline constexpr Key kOracleSessionMaxUsageCount =
    integerKey("OracleSessionMaxUsageCount", "{ABAC2AAC-177A-4264-940E-1EEA80DB9112}", 250, 1);
inline constexpr Key kOracleIndexTableSpace{"OracleIndexTableSpace", "{ABAC2AAD-177A-4264-940E-1EEA80DB9112}", ""};
inline constexpr Key kOracleCTXTableSpace{"OracleCTXTableSpace", "{ABAC2AAE-177A-4264-940E-1EEA80DB9112}", ""};
inline constexpr Key kOracleCollectionTableSpace{"OracleCollectionTableSpace", "{ABAC2AAF-177A-4264-940E-1EEA80DB9112}",
                                                 ""};
inline constexpr Key kPCDBBackgroundSortingRecords =
    integerKey("PCDBBackgroundSortingRecords", "{66EFD21F-4FD1-4f7e-A791-81F5209837BE}", 0, 0);
inline constexpr Key kRemoteAdminPortNumber =
    integerKey("RemoteAdminPortNumber", "{A256089C-E0DA-4dbd-A300-470087848733}", 8954, 1, 65535);
inline constexpr Key kAutoSyncPolling = integerKey("AutoSyncPolling", "{2BAD8C7F-E99B-407a-B938-E9FF26C7AFCF}", 60, 0);
inline constexpr Key kViewCache = integerKey("ViewCache", "{B10BA961-19B3-4264-B8CA-82C6DF93C6E5}", 4, 0);
inline constexpr Key kLanguage{"Language", "{96998188-BCC3-4c2a-B52F-7F10C228095D}", "en"};
inline constexpr Key kInputLanguage{"InputLanguage", "{94B67737-3DDB-498b-947E-E3B9D737D060}", ""};
inline constexpr Key kLayoutDialog = integerKey("LayoutDialog", "{8C0900E9-019D-486b-A428-07C72DEBE531}", 0, 0, 1);
inline constexpr Key kMaxPictaraTools =
    integerKey("MaxPictaraTools", "{3FED0DEA-D747-4352-A272-EEA28D501916}", 50, 0, 1000);
inline constexpr Key kPictaraToolTimeout =
    integerKey("PictaraToolTimeout", "{8C0900EA-019D-486b-A428-07C72DEBE531}", 1800, 1, 3600);
inline constexpr Key kPictaraToolCheckInterval =
    integerKey("PictaraToolCheckInterval", "{3FED0DEB-D747-4352-A272-EEA28D501916}", 300, 0, 86400);
inline constexpr Key kPictaraToolMaxUsageCount =
    integerKey("PictaraToolMaxUsageCount", "{3FED0DEC-D747-4352-A272-EEA28D501916}", 100, 0);
inline constexpr Key kPictaraToolMaxTimeToLive =
    integerKey("PictaraToolMaxTimeToLive", "{3FED0DED-D747-4352-A272-EEA28D501916}", 1800, 0, 86400);
inline constexpr Key kPictaraToolMaxInactiveTimeToLive =
    integerKey("PictaraToolMaxInactiveTimeToLive", "{3FED0DEE-D747-4352-A272-EEA28D501916}", 900, 0, 86400);
/// In bytes.
inline constexpr Key kPictaraToolMaxMemorySizeToLive =
    integerKey("PictaraToolMaxMemorySizeToLive", "{3FED0DEF-D747-4352-A272-EEA28D501916}", 157286400, 0);
inline constexpr Key kCodePage{"CodePage", "{94B67738-3DDB-498b-947E-E3B9D737D060}", ""};
inline constexpr Key kEnableBroadcast =
    integerKey("EnableBroadcast", "{91C3D3A3-13DE-4a92-B4DA-E68BE7AD737F}", 1, 0, 1);
inline constexpr Key kIsCatalogServer =
    integerKey("IsCatalogServer", "{3282B129-A969-40b6-80D1-C9D3B872B95E}", 1, 0, 1);
inline constexpr Key kWriteOptionsImmediately =
    integerKey("WriteOptionsImmediately", "{20EF4C55-5544-4cf9-A0CC-9A5F3786EDD9}", 0, 0, 1);
inline constexpr Key kSendBufferSize =
    integerKey("SendBufferSize", "{6856FBEA-F817-45d1-91C6-B2A1CB8481D4}", 16384, 16384, 1048576);
inline constexpr Key kReceiveBufferSize =
    integerKey("ReceiveBufferSize", "{6856FBEB-F817-45d1-91C6-B2A1CB8481D4}", 16384, 16384, 1048576);
inline constexpr Key kMessageFragmentSize =
    integerKey("MessageFragmentSize", "{6856FBEC-F817-45d1-91C6-B2A1CB8481D4}", 0, 0, 1048576);
inline constexpr Key kClientInfoCacheTimeout =
    integerKey("ClientInfoCacheTimeout", "{39B98B4A-0DFD-4f67-A60A-043CA5F14639}", 300, 0, 65535);
inline constexpr Key kPasswordsExpire = integerKey("PasswordsExpire", "{9F4A52A5-D959-4de9-9939-FDCAA1C4EF2B}", 0, 0);
inline constexpr Key kReservePhysicalMemory =
    integerKey("ReservePhysicalMemory", "{A2BEC7F4-7577-4864-8928-731A82C9D7CF}", 0, 0, 1);
inline constexpr Key kMaxUsersReturnedInList =
    integerKey("MaxUsersReturnedInList", "{3FED0DF0-D747-4352-A272-EEA28D501916}", 50, 1);
inline constexpr Key kDBMirrorQueueRootDir{"DBMirrorQueueRootDir", "{3FED0DF1-D747-4352-A272-EEA28D501916}",
                                           "dbmirrors"};
inline constexpr Key kPrefsUseAdvancedFieldView =
    integerKey("PrefsUseAdvancedFieldView", "{C557640F-5828-4067-9699-930784BEC6D7}", 0, 0, 1);
inline constexpr Key kConvertDatesLikeWindowsExplorer =
    integerKey("ConvertDatesLikeWindowsExplorer", "{C5576410-5828-4067-9699-930784BEC6D7}", 0, 0, 1);
inline constexpr Key kPrefsShowValueInterpretationChooser =
    integerKey("PrefsShowValueInterpretationChooser", "{C5576411-5828-4067-9699-930784BEC6D7}", 0, 0, 1);
inline constexpr Key kPictaraMirrorClearSlaveState =
    integerKey("PictaraMirrorClearSlaveState", "{C5576412-5828-4067-9699-930784BEC6D7}", 0, 0, 1);

/// All of the above, in the order in which they are saved.
std::span<const Key* const> allKeys();
/// Null for an unknown name.
const Key* findKey(std::string_view name);

/// Integer preferences that are 1 when the file has set the port, or the cache size.
inline constexpr std::string_view kPortGiven = "{20B9A190-9B5C-11d3-A735-0080AD783065}";
inline constexpr std::string_view kCacheSizeGiven = "{CF239C03-95B6-11d3-A72C-0080AD783065}";
/// A binary preference that every load empties.
inline constexpr std::string_view kGuestData = "{FEA1CFE0-D1C0-4161-A52F-D65535AB5FB4}";

/// Named places. The preference holds a list pack with one record for each, or nothing.
struct PlaceList {
  std::string_view name;
  std::string_view entryName;
  std::string_view preference;
};

inline constexpr PlaceList kFavorites{"Favorites", "Favorite", "{7B395573-B38B-49a2-B75E-BDB500772961}"};
inline constexpr PlaceList kBaseWebURLs{"BaseWebURLs", "BaseWebURL", "{277135AD-6C3C-4896-8875-3F7F75088AAA}"};
inline constexpr FourCC kPlaceName = "VNam"_fcc;
inline constexpr FourCC kPlacePath = "VPat"_fcc;

}  // namespace config

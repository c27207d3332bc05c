#include "base/config/config_keys.h"

#include <algorithm>

#include "base/settings/prefs.h"

namespace config {

CXString Key::text() const { return CPrefs().getPrefString(preference, defaultText); }

int32_t Key::integer() const { return static_cast<int32_t>(CPrefs().getPrefInteger(preference, defaultInteger)); }

std::span<const Key* const> allKeys() {
  static constexpr const Key* kAll[] = {&kAdministrator,
                                        &kAdministratorPassword,
                                        &kGuest,
                                        &kPortNumber,
                                        &kCacheSize,
                                        &kClientAnswerTimeout,
                                        &kClientIdleTimeout,
                                        &kDisconnectClientTimeout,
                                        &kConnectTimeout,
                                        &kWaitOnShutdown,
                                        &kLocalAddresses,
                                        &kThreads,
                                        &kOracleIndexSync,
                                        &kOracleSessionMaxTimeToLive,
                                        &kOracleLastSessionMaxTimeToLive,
                                        &kOracleSessionMaxUsageCount,
                                        &kOracleIndexTableSpace,
                                        &kOracleCTXTableSpace,
                                        &kOracleCollectionTableSpace,
                                        &kPCDBBackgroundSortingRecords,
                                        &kRemoteAdminPortNumber,
                                        &kAutoSyncPolling,
                                        &kViewCache,
                                        &kLanguage,
                                        &kInputLanguage,
                                        &kLayoutDialog,
                                        &kMaxPictaraTools,
                                        &kPictaraToolTimeout,
                                        &kPictaraToolCheckInterval,
                                        &kPictaraToolMaxUsageCount,
                                        &kPictaraToolMaxTimeToLive,
                                        &kPictaraToolMaxInactiveTimeToLive,
                                        &kPictaraToolMaxMemorySizeToLive,
                                        &kCodePage,
                                        &kEnableBroadcast,
                                        &kIsCatalogServer,
                                        &kWriteOptionsImmediately,
                                        &kSendBufferSize,
                                        &kReceiveBufferSize,
                                        &kMessageFragmentSize,
                                        &kClientInfoCacheTimeout,
                                        &kPasswordsExpire,
                                        &kReservePhysicalMemory,
                                        &kMaxUsersReturnedInList,
                                        &kDBMirrorQueueRootDir,
                                        &kPrefsUseAdvancedFieldView,
                                        &kConvertDatesLikeWindowsExplorer,
                                        &kPrefsShowValueInterpretationChooser,
                                        &kPictaraMirrorClearSlaveState};
  return kAll;
}

const Key* findKey(std::string_view name) {
  const auto found = std::ranges::find(allKeys(), name, &Key::name);
  return found == allKeys().end() ? nullptr : *found;
}

}  // namespace config

bool CPrefs::getConfigInfo(const CXString& keyName, std::string* valueName, CXString* defaultText,
                           uint32_t* defaultInteger) const {
  const config::Key* key = config::findKey(keyName.toUtf8());
  if (!key) return false;
  if (valueName) *valueName = key->preference;
  if (defaultText) *defaultText = key->defaultText;
  if (defaultInteger) *defaultInteger = key->defaultInteger;
  return true;
}

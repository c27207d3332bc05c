#include "base/config/common_preferences.h"

#include <algorithm>
#include <atomic>

#include "base/config/config_keys.h"
#include "base/settings/prefs.h"

namespace {

std::atomic<uint16_t> ownPort = 0;

}  // namespace

uint16_t CCommonPreferences::getServerPort() {
  const uint16_t port = ownPort;
  return port ? port : static_cast<uint16_t>(config::kPortNumber.integer());
}

void CCommonPreferences::setServerPort(uint16_t port) { ownPort = port; }
uint16_t CCommonPreferences::getClientPort() { return getServerPort(); }
uint16_t CCommonPreferences::getDefaultPort() { return config::kPortNumber.defaultInteger; }

uint32_t CCommonPreferences::getSendToClientTimeout() { return config::kClientAnswerTimeout.integer(); }
uint32_t CCommonPreferences::getClientIdleTimeout() { return config::kClientIdleTimeout.integer(); }
uint32_t CCommonPreferences::getDelayAfterDisconnectTimeout() { return config::kDisconnectClientTimeout.integer(); }
uint32_t CCommonPreferences::getConnectingClientTimeout() { return config::kConnectTimeout.integer(); }
uint32_t CCommonPreferences::getShutdownTimeout() { return config::kWaitOnShutdown.integer(); }

int32_t CCommonPreferences::getMaxCacheSize() {
  if (CPrefs().getPrefInteger(config::kCacheSizeGiven, 0) == 0) return 0;
  return std::max(config::kCacheSize.integer(), 0);
}

CXString CCommonPreferences::getAdministrator() { return config::kAdministrator.text(); }
CXString CCommonPreferences::getGuestLoginName() { return config::kGuest.text(); }

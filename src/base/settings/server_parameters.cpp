#include "base/settings/server_parameters.h"

#include <unistd.h>

#include <atomic>
#include <mutex>

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/product/product_info.h"
#include "base/security/scrambler.h"
#include "base/settings/registry.h"

using platform::Setting;
using platform::SettingType;
using platform::SettingValues;

namespace {

template <typename Value>
struct Parameter {
  const char* name;
  Value fallback;
};

constexpr Parameter<const char*> kAdministrator{"Administrator", "PictaraAdmin"};
constexpr Parameter<const char*> kDatabaseName{"DatabaseName", "catalog.kcf"};
constexpr Parameter<const char*> kBackupSuffix{"DatabaseBackupNameSuffix", ".bak"};
constexpr Parameter<const char*> kLogSuffix{"DatabaseLogNameSuffix", ".log"};
constexpr Parameter<const char*> kFolderSuffix{"DatabaseCollFolderSuffix", "_folder"};
constexpr Parameter<uint32_t> kCacheSize{"CacheSize", 5};
constexpr Parameter<uint32_t> kPort{"PortNumber", 39287};
constexpr Parameter<uint32_t> kWebPort{"WebPortNumber", 39278};
constexpr Parameter<uint32_t> kConnectTimeout{"ConnectTimeout", 60};
constexpr Parameter<uint32_t> kIdleTimeout{"ClientIdleTimeout", 86400};
constexpr Parameter<uint32_t> kAnswerTimeout{"ClientAnswerTimeout", 60};
constexpr Parameter<uint32_t> kSortedTimeout{"AskForSortedTimeout", 1};
constexpr Parameter<uint32_t> kUpdateAdminView{"UpdateAdminView", 1};
constexpr Parameter<uint32_t> kDisconnectTimeout{"DisconnectClientTimeout", 60};
constexpr Parameter<uint32_t> kCloseTimeout{"CloseChannelTimeout", 5};
/// The key under which the passwords of the start-up catalogs are scrambled.
constexpr Parameter<uint32_t> kPasswordKey{"PasswordKey", 0};

std::mutex mutex;
SettingValues currentValues;
Pack startupCatalogs;
std::atomic<bool> needsUpdate = false;

std::string parametersKey() {
  // Only an account that may manage services runs the service itself.
  const bool isService = !productInfo().isServerApplication && ::geteuid() == 0;
  return HKEY_CURRENT_USER.path +
         (isService ? "\\Software\\Orvid\\PictaraServer\\Parameters" : "\\Software\\Orvid\\PictaraApp\\Parameters");
}

const Setting* find(const SettingValues& values, std::string_view name) {
  const auto found = values.find(name);
  return found != values.end() ? &found->second : nullptr;
}

std::optional<uint32_t> findInteger(const SettingValues& values, std::string_view name) {
  const Setting* value = find(values, name);
  return value ? value->integer() : std::nullopt;
}

CXString current(const Parameter<const char*>& parameter) {
  const std::scoped_lock guard(mutex);
  const Setting* value = find(currentValues, parameter.name);
  return value ? value->bytes.c_str() : parameter.fallback;
}

uint32_t current(const Parameter<uint32_t>& parameter) {
  const std::scoped_lock guard(mutex);
  return findInteger(currentValues, parameter.name).value_or(parameter.fallback);
}

SettingValues missingDefaults(const SettingValues& values) {
  SettingValues missing;
  for (const auto& [name, fallback] : {kAdministrator, kDatabaseName, kBackupSuffix, kLogSuffix, kFolderSuffix}) {
    if (!find(values, name)) missing[name] = {SettingType::kExpandableText, fallback};
  }
  for (const auto& [name, fallback] : {kCacheSize, kPort, kWebPort, kConnectTimeout, kIdleTimeout, kAnswerTimeout,
                                       kSortedTimeout, kUpdateAdminView, kDisconnectTimeout, kCloseTimeout}) {
    if (!findInteger(values, name)) missing[name] = Setting::ofInteger(fallback);
  }
  return missing;
}

bool putPassword(Pack& entry, const std::string& scrambled, uint32_t key) {
  const auto handle = OwnedHandle::copyOf({reinterpret_cast<const uint8_t*>(scrambled.data()), scrambled.size()});
  std::string password(scrambled.size(), '\0');
  auto length = static_cast<int32_t>(password.size());
  return uscDecryptText(static_cast<int32_t>(key), handle, password.data(), &length) &&
         entry.putString(kStartupPasswordKey, CXString(password.substr(0, length)));
}

bool readStartupCatalogs(const SettingValues& values, Pack& list) {
  const uint32_t key = findInteger(values, kPasswordKey.name).value_or(kPasswordKey.fallback);
  for (int position = 1;; ++position) {
    const std::string number = std::to_string(position);
    const Setting* name = find(values, "StartupDatabase" + number);
    if (!name || name->bytes.empty()) return true;
    const Setting* password = find(values, "Password" + number);
    const auto flags = findInteger(values, "PreferenceFlags" + number);

    Pack entry = Pack::record();
    if (password && !putPassword(entry, password->bytes, key)) return false;
    if (!entry.putString(kStartupFileNameKey, CXString(name->bytes))) return false;
    if (flags && !entry.putLong(kStartupFlagsKey, static_cast<int32_t>(*flags))) return false;
    if (!list.appendPack(entry)) return false;
  }
}

}  // namespace

bool oprReadPrefs() {
  const ErrorSilencer silencer;
  const std::scoped_lock guard(mutex);
  startupCatalogs = Pack::list();
  auto& store = platform::SettingsStore::user();
  const std::string key = parametersKey();
  auto stored = store.values(key);
  if (!stored) return false;
  currentValues = std::move(*stored);
  return store.set(key, missingDefaults(currentValues)) && readStartupCatalogs(currentValues, startupCatalogs);
}

void oprExit() {
  const std::scoped_lock guard(mutex);
  startupCatalogs = {};
}

CXString oprGetDefaultDBFileName() {
  const CXString name = current(kDatabaseName);
  return name.isEmpty() ? kDatabaseName.fallback : name;
}

CXString oprGetDefaultAdministrator() { return current(kAdministrator); }
CXString oprGetDefaultDBBackupNameSuffix() { return current(kBackupSuffix); }
CXString oprGetDefaultDBLogNameSuffix() { return current(kLogSuffix); }
CXString oprGetDefaultDBCollFolderSuffix() { return current(kFolderSuffix); }
uint32_t oprGetDefaultCacheSize() { return current(kCacheSize); }
uint32_t oprGetDefaultPortNumber() { return current(kPort); }
uint32_t oprGetDefaultCGIPortNumber() { return current(kWebPort); }
uint32_t oprGetConnectTimeout() { return current(kConnectTimeout); }
uint32_t oprGetClientIdleTimeout() { return current(kIdleTimeout); }
uint32_t oprGetClientAnswerTimeout() { return current(kAnswerTimeout); }
uint32_t oprGetAskForSortedTimeout() { return current(kSortedTimeout); }
uint32_t oprUpdateAdminView() { return current(kUpdateAdminView); }
uint32_t oprDisconnectClientTimeout() { return current(kDisconnectTimeout); }
uint32_t oprGetCloseChannelTimeout() { return current(kCloseTimeout); }

Handle oprGetDefaultStartupDBs() {
  const std::scoped_lock guard(mutex);
  return startupCatalogs.get();
}

void oprSetPrefsUpdateFlag() { needsUpdate = true; }
void oprClearPrefsUpdateFlag() { needsUpdate = false; }
bool oprPrefsNeedUpdate() { return needsUpdate; }

#include "base/settings/prefs.h"

#include <algorithm>

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/settings/registry.h"
#include "base/util/scope_guard.h"
#include "interfaces/values/pack.h"

namespace {

/// Earlier versions stored a wrong default under this name.
constexpr std::string_view kRetiredDefaultPref = "{3FED0DEF-D747-4352-A272-EEA28D501916}";
constexpr uint32_t kRetiredDefault = 209710193;

/// Nothing until the product information is set.
std::optional<std::string> preferencesKey() {
  const ProductInfo* info = nullptr;
  bool isSet = false;
  updGetInfo(&info, &isSet);
  if (!isSet) return std::nullopt;
  return "Software\\Orvid\\" + std::string(info->name()) + "\\Preferences";
}

template <typename Value>
std::optional<Value> read(std::string_view name) {
  const auto key = preferencesKey();
  Value value{};
  if (!key || !CRegistry().getValue(HKEY_CURRENT_USER, *key, name, &value)) return std::nullopt;
  return value;
}

std::vector<uint8_t> readBytes(std::string_view name) {
  return read<std::vector<uint8_t>>(name).value_or(std::vector<uint8_t>());
}

template <typename Value>
bool write(std::string_view name, const Value& value) {
  const auto key = preferencesKey();
  return key && CRegistry().setValue(HKEY_CURRENT_USER, *key, name, value);
}

}  // namespace

bool CPrefs::prefValueExists(std::string_view name) const {
  const auto key = preferencesKey();
  return key && CRegistry().valueExists(HKEY_CURRENT_USER, *key, name);
}

bool CPrefs::prefDeleteValue(std::string_view name) const {
  const auto key = preferencesKey();
  return key && CRegistry().deleteValue(HKEY_CURRENT_USER, *key, name);
}

CXString CPrefs::getPrefString(std::string_view name, const CXString& fallback) const {
  const auto text = read<std::string>(name);
  return text ? CXString(*text) : fallback;
}

uint32_t CPrefs::getPrefInteger(std::string_view name, uint32_t fallback) const {
  const uint32_t number = read<uint32_t>(name).value_or(fallback);
  return number == kRetiredDefault && name == kRetiredDefaultPref ? fallback : number;
}

bool CPrefs::getPrefBool(std::string_view name, bool fallback) const {
  return read<uint32_t>(name).value_or(fallback) != 0;
}

uint32_t CPrefs::getPrefBinarySize(std::string_view name) const {
  const auto key = preferencesKey();
  uint32_t size = 0;
  if (key) CRegistry().getValueSize(HKEY_CURRENT_USER, *key, name, &size);
  return size;
}

uint32_t CPrefs::getPrefBinary(std::string_view name, void* buffer, uint32_t size) const {
  const auto bytes = readBytes(name);
  if (!buffer || bytes.size() > size) return 0;
  std::ranges::copy(bytes, static_cast<uint8_t*>(buffer));
  return static_cast<uint32_t>(bytes.size());
}

bool CPrefs::getPrefHdl(std::string_view name, Handle* handle) const {
  return OwnedHandle::copyOf(readBytes(name)).handOut(handle);
}

bool CPrefs::getPrefPack(std::string_view name, IPack** pack) const {
  *pack = nullptr;
  const auto bytes = readBytes(name);
  if (bytes.empty()) return true;
  const ErrorSilencer silencer;
  auto loaded = createInstance<IPack>(CLSID_Pack);
  if (!loaded || FAILED(loaded->setData(bytes.data(), static_cast<int32_t>(bytes.size())))) return false;
  *pack = loaded.detach();
  return true;
}

bool CPrefs::setPrefString(std::string_view name, const CXString& text) const {
  return write(name, std::string_view(text.toUtf8()));
}

bool CPrefs::setPrefInteger(std::string_view name, uint32_t number) const { return write(name, number); }

bool CPrefs::setPrefBool(std::string_view name, bool value) const { return write(name, uint32_t{value}); }

bool CPrefs::setPrefBinary(std::string_view name, const void* bytes, uint32_t size) const {
  return write(name, ByteSpan(static_cast<const uint8_t*>(bytes), size));
}

bool CPrefs::setPrefHdl(std::string_view name, Handle handle) const {
  return write(name, ByteSpan(handleBytes(handle)));
}

bool CPrefs::setPrefPack(std::string_view name, IPack* pack) const {
  int32_t size = 0;
  void* bytes = nullptr;
  if (!pack || FAILED(pack->getDataSize(&size)) || FAILED(pack->lockData(&bytes))) return false;
  const ScopeGuard unlock([pack] { pack->unlockData(); });
  return setPrefBinary(name, bytes, size);
}

void PrefsBatch::setString(std::string_view name, const CXString& text) {
  values_[std::string(name)] = CRegistry::textSetting(text.toUtf8());
}

void PrefsBatch::setInteger(std::string_view name, uint32_t number) {
  values_[std::string(name)] = platform::Setting::ofInteger(number);
}

void PrefsBatch::setBinary(std::string_view name, ByteSpan bytes) {
  values_[std::string(name)] = {platform::SettingType::kBinary, {bytes.begin(), bytes.end()}};
}

bool PrefsBatch::store() const {
  const auto key = preferencesKey();
  return key && CRegistry().setValues(HKEY_CURRENT_USER, *key, values_);
}

#include "base/settings/registry.h"

#include <cstdlib>

#include "base/com/registry.h"
#include "base/memory/blocks.h"

using platform::Setting;
using platform::SettingsStore;
using platform::SettingType;

namespace {

constexpr std::string_view kHexPrefix = "$hex-> ";
constexpr std::string_view kClassesKey = "CLSID\\";
constexpr size_t kClassKeyLength = 44;

std::string pathOf(const RegistryKey& root, std::string_view subkey) {
  while (subkey.ends_with('\\')) subkey.remove_suffix(1);
  return subkey.empty() ? root.path : root.path + '\\' + std::string(subkey);
}

std::optional<Setting> read(const RegistryKey& root, std::string_view subkey, std::string_view name) {
  return SettingsStore::user().get(pathOf(root, subkey), name);
}

bool write(const RegistryKey& root, std::string_view subkey, std::string_view name, Setting value) {
  return !root.isClassMarker && SettingsStore::user().set(pathOf(root, subkey), name, std::move(value));
}

/// Whether the key belongs to a class of the component registry, which becomes its current class.
bool selectsPrivateClass(const RegistryKey& root, std::string_view subkey) {
  if (root.path != HKEY_CLASSES_ROOT.path || !subkey.starts_with(kClassesKey)) return false;
  const auto id = GUID::parse(subkey.substr(0, kClassKeyLength).substr(kClassesKey.size()));
  return id && comregSetCurrentClass(*id);
}

/// A %NAME% that names no variable stays as it is.
std::string expandVariables(std::string text) {
  for (size_t open = text.find('%'); open != text.npos;) {
    const size_t close = text.find('%', open + 1);
    if (close == text.npos) break;
    const char* value = std::getenv(text.substr(open + 1, close - open - 1).c_str());
    if (value) text.replace(open, close + 1 - open, value);
    open = value ? text.find('%', open + std::string_view(value).size()) : close;
  }
  return text;
}

std::string toHexForm(std::string_view text) {
  std::string digits(2 * text.size(), '\0');
  ummBin2Hex(text.data(), digits.data(), static_cast<int32_t>(text.size()));
  return std::string(kHexPrefix) + digits;
}

std::optional<std::string> fromHexForm(std::string_view form) {
  form.remove_prefix(kHexPrefix.size());
  std::string text(form.size() / 2, '\0');
  if (!ummHex2Bin(form.data(), text.data(), static_cast<int32_t>(text.size()))) return std::nullopt;
  return text;
}

}  // namespace

bool CRegistry::keyExists(const RegistryKey& root, std::string_view subkey) const {
  return SettingsStore::user().keyExists(pathOf(root, subkey));
}

bool CRegistry::valueExists(const RegistryKey& root, std::string_view subkey, std::string_view name) const {
  return read(root, subkey, name).has_value();
}

bool CRegistry::createKey(const RegistryKey& root, std::string_view subkey) const {
  return root.isClassMarker || selectsPrivateClass(root, subkey) ||
         SettingsStore::user().createKey(pathOf(root, subkey));
}

bool CRegistry::openKey(const RegistryKey& root, std::string_view subkey, bool forWriting, RegistryKey* key) const {
  if (forWriting && subkey.size() == kClassKeyLength && selectsPrivateClass(root, subkey)) {
    *key = {.isClassMarker = true};
    return true;
  }
  if (!keyExists(root, subkey)) return false;
  *key = {pathOf(root, subkey)};
  return true;
}

bool CRegistry::deleteKey(const RegistryKey& root, std::string_view subkey) const {
  return SettingsStore::user().removeKey(pathOf(root, subkey));
}

bool CRegistry::deleteValue(const RegistryKey& root, std::string_view subkey, std::string_view name) const {
  return SettingsStore::user().remove(pathOf(root, subkey), name);
}

bool CRegistry::getValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         std::string* text) const {
  const auto value = read(root, subkey, name);
  std::optional<std::string> result = value ? textOf(*value) : std::nullopt;
  if (result) *text = std::move(*result);
  return result.has_value();
}

bool CRegistry::getValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         uint32_t* number) const {
  const auto value = read(root, subkey, name).value_or(Setting()).integer();
  if (value) *number = *value;
  return value.has_value();
}

bool CRegistry::getValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         std::vector<uint8_t>* bytes) const {
  const auto value = read(root, subkey, name);
  if (!value || value->type != SettingType::kBinary) return false;
  bytes->assign(value->bytes.begin(), value->bytes.end());
  return true;
}

bool CRegistry::getValueSize(const RegistryKey& root, std::string_view subkey, std::string_view name,
                             uint32_t* size) const {
  const auto value = read(root, subkey, name);
  if (value) *size = static_cast<uint32_t>(value->bytes.size());
  return value.has_value();
}

bool CRegistry::setValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         std::string_view text) const {
  if (root.isClassMarker) {
    comregSetCurrentClassValue(subkey, name, text);
    return true;
  }
  if (subkey.size() > kClassKeyLength && selectsPrivateClass(root, subkey)) {
    comregSetCurrentClassValue(subkey.substr(kClassKeyLength + 1), name, text);
    return true;
  }
  return write(root, subkey, name, textSetting(text));
}

bool CRegistry::setValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         uint32_t number) const {
  return write(root, subkey, name, Setting::ofInteger(number));
}

bool CRegistry::setValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                         std::span<const uint8_t> bytes) const {
  return write(root, subkey, name, {SettingType::kBinary, {bytes.begin(), bytes.end()}});
}

bool CRegistry::getIndKey(const RegistryKey& key, uint32_t index, std::string* name) const {
  const auto names = SettingsStore::user().subkeys(key.path);
  if (index < names.size()) *name = names[index];
  return index < names.size();
}

bool CRegistry::getIndValueInfo(const RegistryKey& root, std::string_view subkey, uint32_t index,
                                RegistryValueInfo* info) const {
  const auto values = SettingsStore::user().values(pathOf(root, subkey));
  if (!values || index >= values->size()) return false;
  const auto& [name, value] = *std::next(values->begin(), index);
  *info = {name, value.type, static_cast<uint32_t>(value.bytes.size())};
  return true;
}

bool CRegistry::setValues(const RegistryKey& root, std::string_view subkey,
                          const platform::SettingValues& values) const {
  return !root.isClassMarker && SettingsStore::user().set(pathOf(root, subkey), values);
}

std::optional<std::string> CRegistry::textOf(const Setting& value) {
  if (value.type != SettingType::kText && value.type != SettingType::kExpandableText) return std::nullopt;
  const std::string text = value.type == SettingType::kText ? value.bytes : expandVariables(value.bytes);
  return text.starts_with(kHexPrefix) ? fromHexForm(text) : text;
}

Setting CRegistry::textSetting(std::string_view text) {
  // The store keeps every byte, so only a text that looks like the hexadecimal form needs it.
  return {SettingType::kText, text.starts_with(kHexPrefix) ? toHexForm(text) : std::string(text)};
}

// CRegistry: keys and typed values of the settings store, below one of three roots.
//
// Writes below HKEY_CLASSES_ROOT\CLSID\{id} for a class of the component registry go to that
// registry instead. Nothing is reported into the error state, and results are set only on success.
// A CRegistry holds nothing; it is safe to use from any thread and from several processes.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/settings_store.h"

/// A root or an opened key. It holds no resource.
struct RegistryKey {
  std::string path;
  /// Stands for the component registry's current class.
  bool isClassMarker = false;
};

inline const RegistryKey HKEY_CLASSES_ROOT{"HKEY_CLASSES_ROOT"};
inline const RegistryKey HKEY_CURRENT_USER{"HKEY_CURRENT_USER"};
inline const RegistryKey HKEY_LOCAL_MACHINE{"HKEY_LOCAL_MACHINE"};

struct RegistryValueInfo {
  std::string name;
  platform::SettingType type{};
  uint32_t size = 0;
};

class CRegistry {
 public:
  bool keyExists(const RegistryKey& root, std::string_view subkey) const;
  bool valueExists(const RegistryKey& root, std::string_view subkey, std::string_view name) const;
  bool createKey(const RegistryKey& root, std::string_view subkey) const;
  bool openKey(const RegistryKey& root, std::string_view subkey, bool forWriting, RegistryKey* key) const;
  bool closeKey(const RegistryKey&) const { return true; }
  /// With all its subkeys.
  bool deleteKey(const RegistryKey& root, std::string_view subkey) const;
  bool deleteValue(const RegistryKey& root, std::string_view subkey, std::string_view name) const;

  // Each fails for a value of another type.
  bool getValue(const RegistryKey& root, std::string_view subkey, std::string_view name, std::string* text) const;
  bool getValue(const RegistryKey& root, std::string_view subkey, std::string_view name, uint32_t* number) const;
  bool getValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                std::vector<uint8_t>* bytes) const;
  /// The size in bytes of a value of any type.
  bool getValueSize(const RegistryKey& root, std::string_view subkey, std::string_view name, uint32_t* size) const;

  // Each creates the key when it is missing.
  bool setValue(const RegistryKey& root, std::string_view subkey, std::string_view name, std::string_view text) const;
  bool setValue(const RegistryKey& root, std::string_view subkey, std::string_view name, uint32_t number) const;
  bool setValue(const RegistryKey& root, std::string_view subkey, std::string_view name,
                std::span<const uint8_t> bytes) const;
  /// All in one write.
  bool setValues(const RegistryKey& root, std::string_view subkey, const platform::SettingValues& values) const;
  /// A text as `setValue` stores it.
  static platform::Setting textSetting(std::string_view text);
  static std::optional<std::string> textOf(const platform::Setting& value);

  bool getIndKey(const RegistryKey& key, uint32_t index, std::string* name) const;
  bool getIndValueInfo(const RegistryKey& root, std::string_view subkey, uint32_t index, RegistryValueInfo* info) const;
};

// The per-user settings store: a tree of keys that hold typed, named values.
//
// Key paths are joined by backslashes; key and value names ignore ASCII case. The store is one
// file that is replaced whole under a lock, so threads and processes may share it freely and a
// change is on disk when the call returns. A damaged file reads as empty; the next change sets it
// aside as "<file>.damaged" and starts anew.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/file.h"

namespace platform {

/// The numbers are stored.
enum class SettingType : uint32_t {
  kText = 1,
  /// Text in which %NAME% stands for an environment variable.
  kExpandableText = 2,
  kBinary = 3,
  kInteger = 4,
};

struct Setting {
  SettingType type = SettingType::kBinary;
  std::string bytes;

  static Setting ofInteger(uint32_t value);
  std::optional<uint32_t> integer() const;
  bool operator==(const Setting&) const = default;
};

struct SettingNameLess {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const;
};
using SettingValues = std::map<std::string, Setting, SettingNameLess>;
using SettingKeys = std::map<std::string, SettingValues, SettingNameLess>;

class SettingsStore {
 public:
  explicit SettingsStore(std::string path) : path_(std::move(path)) {}

  /// The store under the XDG configuration folder that is in force now.
  static SettingsStore& user();

  bool keyExists(std::string_view key);
  std::vector<std::string> subkeys(std::string_view key);
  /// Nothing when the file can't be read now. The others then answer with what was read last.
  std::optional<SettingValues> values(std::string_view key);
  std::optional<Setting> get(std::string_view key, std::string_view name);

  /// A key and all keys below it, as they are at one moment, under their paths from that key ("" for itself). Nothing
  /// when the file can't be read now.
  std::optional<SettingKeys> subtree(std::string_view key);

  bool createKey(std::string_view key);
  /// Creates the key when it is missing.
  bool set(std::string_view key, std::string_view name, Setting value);
  /// Sets several values in one write.
  bool set(std::string_view key, const SettingValues& values);
  /// False when there was no such value or key.
  bool remove(std::string_view key, std::string_view name);
  bool removeKey(std::string_view key);
  /// In one write. `content` has the form that `subtree` gives.
  bool replaceSubtree(std::string_view key, const SettingKeys& content);

 private:
  /// Makes `keys_` what the file holds now. If that can't be read, they stay as they are.
  bool refresh();
  bool load();
  bool change(const std::function<bool(SettingKeys&)>& edit);

  const std::string path_;
  std::mutex mutex_;
  SettingKeys keys_;
  /// The file that `keys_` came from, kept open so that its inode number cannot be reused.
  File loadedFile_;
  std::string loadedStamp_;
  bool damaged_ = false;
};

}  // namespace platform

#include "platform/system/settings_store.h"

#include <endian.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "platform/system/settings_file.h"
#include "platform/system/settings_place.h"

namespace platform {
namespace {

constexpr char kSeparator = '\\';
constexpr size_t kMaxFileSize = size_t{256} << 20;
constexpr uint32_t kPrivateFolder = 0700;

unsigned char foldCase(unsigned char c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; }

bool isBelow(std::string_view key, std::string_view ancestor) {
  return key.size() > ancestor.size() && key[ancestor.size()] == kSeparator &&
         std::ranges::equal(key.substr(0, ancestor.size()), ancestor, {}, foldCase, foldCase);
}

SettingValues& makeKey(SettingKeys& keys, std::string_view key) {
  for (size_t end = key.find(kSeparator); end != key.npos; end = key.find(kSeparator, end + 1)) {
    keys.try_emplace(std::string(key.substr(0, end)));
  }
  return keys[std::string(key)];
}

/// Differs whenever the file was replaced or written to.
std::string stampOf(const FileStatus& status) {
  const uint64_t fields[] = {status.device, status.inode, status.size, static_cast<uint64_t>(status.modified.seconds),
                             status.modified.nanoseconds};
  return {reinterpret_cast<const char*>(fields), sizeof fields};
}

}  // namespace

Setting Setting::ofInteger(uint32_t value) {
  value = htole32(value);
  return {SettingType::kInteger, std::string(reinterpret_cast<const char*>(&value), sizeof value)};
}

std::optional<uint32_t> Setting::integer() const {
  uint32_t value = 0;
  if (type != SettingType::kInteger || bytes.size() != sizeof value) return std::nullopt;
  std::memcpy(&value, bytes.data(), sizeof value);
  return le32toh(value);
}

bool SettingNameLess::operator()(std::string_view a, std::string_view b) const {
  // Paths share long beginnings, which need no folding.
  constexpr size_t kStride = 16;
  while (a.size() >= kStride && b.size() >= kStride && std::memcmp(a.data(), b.data(), kStride) == 0) {
    a.remove_prefix(kStride);
    b.remove_prefix(kStride);
  }
  return std::ranges::lexicographical_compare(a, b, {}, foldCase, foldCase);
}

namespace {

std::mutex ownFileMutex;

std::string& ownFile() {
  static auto& path = *new std::string;
  return path;
}

}  // namespace

void useSettingsFile(const std::string& path) {
  const std::scoped_lock guard(ownFileMutex);
  ownFile() = path;
}

SettingsStore& SettingsStore::user() {
  // Never destroyed: preferences are read while other statics are being taken down.
  static std::mutex mutex;
  static auto& stores = *new std::map<std::string, SettingsStore>;
  std::unique_lock fileGuard(ownFileMutex);
  const std::string path = ownFile().empty() ? joinPath(configHome(), "folionix/settings") : ownFile();
  fileGuard.unlock();
  const std::scoped_lock guard(mutex);
  return stores.try_emplace(path, path).first->second;
}

bool SettingsStore::keyExists(std::string_view key) {
  const std::scoped_lock guard(mutex_);
  refresh();
  return keys_.contains(key);
}

std::vector<std::string> SettingsStore::subkeys(std::string_view key) {
  const std::scoped_lock guard(mutex_);
  refresh();
  std::vector<std::string> names;
  for (const auto& [path, values] : keys_) {
    if (isBelow(path, key) && path.rfind(kSeparator) == key.size()) names.push_back(path.substr(key.size() + 1));
  }
  return names;
}

std::optional<SettingValues> SettingsStore::values(std::string_view key) {
  const std::scoped_lock guard(mutex_);
  if (!refresh()) return std::nullopt;
  const auto found = keys_.find(key);
  return found != keys_.end() ? found->second : SettingValues();
}

std::optional<Setting> SettingsStore::get(std::string_view key, std::string_view name) {
  const std::scoped_lock guard(mutex_);
  refresh();
  const auto found = keys_.find(key);
  if (found == keys_.end()) return std::nullopt;
  const auto value = found->second.find(name);
  if (value == found->second.end()) return std::nullopt;
  return value->second;
}

bool SettingsStore::createKey(std::string_view key) { return set(key, SettingValues()); }

bool SettingsStore::set(std::string_view key, std::string_view name, Setting value) {
  return set(key, {{std::string(name), std::move(value)}});
}

bool SettingsStore::set(std::string_view key, const SettingValues& values) {
  return change([&](SettingKeys& keys) {
    SettingValues& stored = makeKey(keys, key);
    for (const auto& [name, value] : values) stored[name] = value;
    return true;
  });
}

bool SettingsStore::remove(std::string_view key, std::string_view name) {
  return change([&](SettingKeys& keys) {
    const auto found = keys.find(key);
    return found != keys.end() && found->second.erase(std::string(name)) > 0;
  });
}

bool SettingsStore::removeKey(std::string_view key) {
  return change([&](SettingKeys& keys) {
    std::erase_if(keys, [&](const auto& entry) { return isBelow(entry.first, key); });
    return keys.erase(std::string(key)) > 0;
  });
}

std::optional<SettingKeys> SettingsStore::subtree(std::string_view key) {
  const std::scoped_lock guard(mutex_);
  if (!refresh()) return std::nullopt;
  SettingKeys content;
  if (const auto found = keys_.find(key); found != keys_.end()) content[""] = found->second;
  for (const auto& [path, values] : keys_) {
    if (isBelow(path, key)) content[path.substr(key.size() + 1)] = values;
  }
  return content;
}

bool SettingsStore::replaceSubtree(std::string_view key, const SettingKeys& content) {
  return change([&](SettingKeys& keys) {
    std::erase_if(keys, [&](const auto& entry) { return isBelow(entry.first, key); });
    makeKey(keys, key).clear();
    for (const auto& [path, values] : content) {
      keys[path.empty() ? std::string(key) : std::string(key) + kSeparator + path] = values;
    }
    return true;
  });
}

// Most disks and networks that fail once answer the next time.
bool SettingsStore::refresh() { return load() || load(); }

bool SettingsStore::load() {
  const auto status = fileStatus(path_);
  if (status && stampOf(*status) == loadedStamp_) return true;
  if (!status && !meansMissing(errno)) return false;

  File file;
  std::optional<SettingKeys> keys = SettingKeys();
  if (status) {
    file = File::open(path_, FileAccess::kRead);
    const auto bytes = file ? readFile(path_, kMaxFileSize) : std::nullopt;
    if (!bytes && errno != EFBIG) return false;
    keys = bytes ? decodeSettings(*bytes) : std::nullopt;
  }
  damaged_ = !keys;
  keys_ = std::move(keys).value_or(SettingKeys());
  loadedFile_ = std::move(file);
  loadedStamp_.clear();
  if (!status) return true;
  // When a writer came in between, what was read is good for now, but is not remembered.
  const auto after = fileStatus(path_);
  if (after && stampOf(*after) == stampOf(*status)) loadedStamp_ = stampOf(*status);
  return true;
}

bool SettingsStore::change(const std::function<bool(SettingKeys&)>& edit) {
  const std::scoped_lock guard(mutex_);
  if (!createFolders(parentPath(path_), kPrivateFolder)) return false;
  File writerLock = File::open(path_ + ".lock", FileAccess::kWrite, FileCreation::kOpenOrCreate);
  if (!writerLock || !writerLock.lock(FileLock::kExclusive) || !refresh()) return false;

  SettingKeys edited = keys_;
  if (!edit(edited)) return false;
  if (edited == keys_) return true;
  if (damaged_ && !movePath(path_, path_ + ".damaged", Existing::kReplace)) return false;
  if (!replaceFile(path_, encodeSettings(edited), FilePrivacy::kOwnerOnly)) return false;
  keys_ = std::move(edited);
  return true;
}

}  // namespace platform

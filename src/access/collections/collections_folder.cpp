#include "access/collections/collections_folder.h"

#include <algorithm>
#include <cerrno>

#include "access/access_error.h"
#include "base/file/file_error.h"
#include "base/values/pack_access.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

enum class FolderError : int32_t { kFull = 3112 };

/// Far more than anybody saves by hand: the records of fifty searches in a catalog of a million.
constexpr uint64_t kMostBytes = uint64_t{256} << 20;
/// Small files take room, too.
constexpr uint64_t kLeastBytesOfFile = 4096;

bool write(platform::AtomicFile& file, IPack* content) {
  const packs::LockedBytes locked(content);
  return file.write(locked.bytes().data(), locked.bytes().size());
}

}  // namespace

std::optional<std::string> CollectionsFolder::pathOf(const CXString& name) const {
  const std::string bytes = name.toUtf8();
  if (bytes.empty() || bytes == "." || bytes == ".." || bytes.find('/') != bytes.npos ||
      bytes.find('\0') != bytes.npos) {
    reportError(AccessError::kBadArgument);
    return std::nullopt;
  }
  return platform::joinPath(path_, bytes);
}

bool CollectionsFolder::hasRoomFor(const CXString& name, IPack* content) const {
  const auto sizeOf = [](uint64_t bytes) { return std::max(bytes, kLeastBytesOfFile); };
  uint64_t size = sizeOf(packs::LockedBytes(content).bytes().size());
  for (const std::string& other : platform::listFolder(path_).value_or(std::vector<std::string>())) {
    const auto status = platform::fileStatus(platform::joinPath(path_, other), platform::Links::kKeep);
    if (status && other != name.toUtf8()) size += sizeOf(status->size);
  }
  return size <= kMostBytes || reportError(FolderError::kFull);
}

bool CollectionsFolder::save(const CXString& name, IPack* content) const {
  const auto path = pathOf(name);
  if (!path) return false;
  platform::AtomicFile file(*path);
  return (write(file, content) && file.commit()) || failFileOperation(Error::kReadWriteFailed, *path);
}

std::optional<CXString> CollectionsFolder::saveAsNew(char prefix, IPack* content) const {
  for (uint32_t number = 0;; ++number) {
    const std::string name = prefix + std::to_string(number);
    const std::string path = platform::joinPath(path_, name);
    if (platform::fileStatus(path, platform::Links::kKeep)) continue;

    platform::AtomicFile file(path);
    if (write(file, content) && file.commitAsNew()) return name;
    // Somebody else has just taken the name.
    if (errno == EEXIST) continue;
    failFileOperation(Error::kReadWriteFailed, path);
    return std::nullopt;
  }
}

bool CollectionsFolder::remove(const CXString& name) const {
  const auto path = pathOf(name);
  if (!path) return false;
  return platform::removeFile(*path) || errno == ENOENT || failFileOperation(Error::kCannotChangeFile, *path);
}

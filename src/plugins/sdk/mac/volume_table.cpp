#include "plugins/sdk/mac/volume_table.h"

#include <chrono>
#include <mutex>

#include "base/file/path.h"
#include "platform/system/file_system.h"

namespace {

constexpr std::chrono::seconds kLifetime{5};

DriveType typeOf(const platform::Mount& mount) {
  if (mount.isNetwork()) return DriveType::kRemote;
  if (mount.isOptical()) return DriveType::kOptical;
  return mount.isRemovable() ? DriveType::kRemovable : DriveType::kFixed;
}

}  // namespace

std::string Volume::pathOnMedium(std::string_view path) const {
  return (shownFolder == "/" ? "" : shownFolder) + std::string(platform::pathBelow(path, root).value_or(path));
}

std::shared_ptr<const VolumeTable> VolumeTable::current() {
  static std::mutex lock;
  static std::shared_ptr<const VolumeTable> table;
  static std::chrono::steady_clock::time_point expiry;
  static platform::MountWatch mounts;

  const std::scoped_lock guard(lock);
  // Another card can lie in the same place before a table is old, and its files would pass for the former card's.
  if (const auto now = std::chrono::steady_clock::now(); mounts.hasChanged() || !table || now > expiry) {
    table = read();
    expiry = now + kLifetime;
  }
  return table;
}

std::shared_ptr<const VolumeTable> VolumeTable::read() {
  VolumeTable table{{{"/", kRootVolumeLabel}}, platform::sharedFolders()};
  for (const platform::Mount& mount : platform::mounts()) {
    const DriveType type = typeOf(mount);
    if (type == DriveType::kFixed || mount.folder == "/") continue;
    const std::string label = mount.label();
    table.volumes.push_back({mount.folder, label.empty() ? platform::fileName(mount.folder) : label, type,
                             mount.isSmb() ? mount.source : "", mount.uuid(), mount.shownFolder});
  }
  return std::make_shared<const VolumeTable>(std::move(table));
}

const Volume& VolumeTable::volumeOf(std::string_view path) const {
  const Volume* innermost = &volumes.front();
  for (const Volume& volume : volumes) {
    if (volume.root.size() >= innermost->root.size() && platform::pathBelow(path, volume.root)) innermost = &volume;
  }
  return *innermost;
}

std::optional<CXString> VolumeTable::LocalPathToUNCPath(const std::string& path) const {
  if (const Volume& volume = volumeOf(path); !volume.networkName.empty()) {
    return CXString(volume.networkName + std::string(*platform::pathBelow(path, volume.root)));
  }
  return ownNetworkName(path, shares);
}

std::optional<std::string> VolumeTable::UNCPathToLocalPath(const CXString& networkName) const {
  if (CXString own; fsuUNCToLocalPathUnicode(networkName, &own, shares)) return nativePath(own);
  const std::string name = nativePath(networkName);
  for (const Volume& volume : volumes) {
    // Servers and shares are named without regard to case.
    const std::string_view share = std::string_view(name).substr(0, volume.networkName.size());
    if (share.empty() || !CXString(share).equals(volume.networkName, kCompareIgnoreCase)) continue;
    if (const auto below = platform::pathBelow(name, share)) return volume.root + std::string(*below);
  }
  return std::nullopt;
}

/*
 * Takes a snapshot of what is mounted and answers questions about paths from it, by the longest
 * root that holds the path. One list has the root volume, followed by shares, discs, cards and
 * devices; fixed disks go to a second list, so that a path on them belongs to the root volume
 * unless diskOf is asked. The snapshot is shared between callers and replaced as a whole, never
 * altered.
 */
#include "plugins/sdk/mac/volume_table.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <utility>

#include "base/file/path.h"
#include "base/security/md5.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace {

constexpr std::chrono::seconds kLifetime{5};

DriveType typeOf(const platform::Mount& mount) {
  // The order decides where several hold: a removable optical drive counts as optical.
  if (mount.isNetwork()) return DriveType::kRemote;
  if (mount.isOptical()) return DriveType::kOptical;
  return mount.isRemovable() ? DriveType::kRemovable : DriveType::kFixed;
}

/// The number that the system was given when it was installed is not meant for others.
CXString numberOfComputer() {
  // Without a readable machine id, the computer's name serves, and the number then changes with
  // that name.
  const std::string id = "disks of " + platform::readFile("/etc/machine-id").value_or(GetLocalComputerName().toUtf8());
  char digest[kMD5TextSize];
  MD5String(digest, id.data(), id.size());
  return digest;
}

Volume fixedDisk(const platform::Mount& mount) {
  // Only a source that is a path, such as /dev/sda1, is asked for its number. A disk without one
  // shows its own mount folder as the folder of the medium, so pathOnMedium gives back the full
  // path: /data/a.jpg stays /data/a.jpg.
  const CXString uuid = mount.source.starts_with('/') ? CXString(mount.uuid()) : CXString();
  return uuid.isEmpty() ? Volume{mount.folder, "", DriveType::kFixed, "", numberOfComputer(), mount.folder}
                        : Volume{mount.folder, "", DriveType::kFixed, "", uuid, mount.shownFolder};
}

/// Null when no volume holds the path.
const Volume* innermostOf(const std::vector<Volume>& volumes, std::string_view path) {
  const Volume* innermost = nullptr;
  for (const Volume& volume : volumes) {
    // Of two volumes with the same root the later one wins. Shorter roots than the best so far are
    // passed over without comparing paths.
    const bool isInside = !innermost || volume.root.size() >= innermost->root.size();
    if (isInside && platform::pathBelow(path, volume.root)) innermost = &volume;
  }
  return innermost;
}

/// "server" and "/share/folder", of "//server/share/folder".
std::pair<std::string_view, std::string_view> splitNetworkName(std::string_view name) {
  name.remove_prefix(std::min<size_t>(name.size(), 2));
  // Without a further slash, the whole rest is the server and the second part is empty.
  const size_t end = std::min(name.find('/'), name.size());
  return {name.substr(0, end), name.substr(end)};
}

bool startsWith(std::string_view name, std::string_view start) {
  return CXString(name.substr(0, start.size())).equals(start, kCompareIgnoreCase);
}

/// People mount shares by names with the domain, which computers leave out of their own.
bool isOneServer(std::string_view a, std::string_view b) {
  // With the shorter name first, either side may carry the domain. "nas" matches "nas.local" but
  // not "nas2", because a dot must follow.
  if (a.size() > b.size()) std::swap(a, b);
  return !a.empty() && startsWith(b, a) && (a.size() == b.size() || b[a.size()] == '.');
}

}  // namespace

bool isDeviceOnCable(std::string_view root) {
  constexpr std::string_view kProtocols[] = {"gphoto2:", "mtp:", "afc:"};
  const std::string_view name = platform::fileName(root);
  return std::ranges::any_of(kProtocols, [&](std::string_view protocol) { return name.starts_with(protocol); });
}

std::vector<Volume> volumesOfDesktop(const platform::Mount& mount) {
  std::vector<Volume> volumes;
  if (!mount.isOfDesktop()) return volumes;
  for (const std::string& name : platform::listFolder(mount.folder).value_or(std::vector<std::string>())) {
    if (isDeviceOnCable(name)) volumes.push_back({platform::joinPath(mount.folder, name), name, DriveType::kRemovable});
  }
  for (const platform::Mount& share : platform::sharesOfDesktop(mount)) {
    // Shares of other protocols are listed too, but without a network name, so they take no part
    // in translating UNC paths.
    volumes.push_back({share.folder, platform::fileName(share.folder), DriveType::kRemote,
                       share.isSmb() ? share.source : "", share.source});
  }
  return volumes;
}

std::string Volume::pathOnMedium(std::string_view path) const {
  // With /photos of a medium mounted at /mnt/p, /mnt/p/a.jpg becomes /photos/a.jpg. A shown folder
  // of "/" is dropped, as the rest brings its own slash.
  return (shownFolder == "/" ? "" : shownFolder) + std::string(platform::pathBelow(path, root).value_or(path));
}

std::shared_ptr<const VolumeTable> VolumeTable::current() {
  static std::mutex lock;
  static std::shared_ptr<const VolumeTable> table;
  static std::chrono::steady_clock::time_point expiry;
  static platform::MountWatch mounts;

  // Held during the reading too, so that threads arriving together wait for one new table. Callers
  // that still use the former one keep it alive through their pointer.
  const std::scoped_lock guard(lock);
  // Another card can lie in the same place before a table is old, and its files would pass for the former card's.
  if (const auto now = std::chrono::steady_clock::now(); mounts.hasChanged() || !table || now > expiry) {
    table = read();
    expiry = now + kLifetime;
  }
  return table;
}

std::shared_ptr<const VolumeTable> VolumeTable::read() {
  // The root volume must stay first: volumeOf falls back on it, and diskOf recognises it by its
  // place.
  VolumeTable table{{{"/", kRootVolumeLabel}}, platform::sharedFolders()};
  for (const platform::Mount& mount : platform::mounts()) {
    const DriveType type = typeOf(mount);
    // Whatever is mounted at "/" goes to the disks, as the root volume is already in the other
    // list.
    if (type == DriveType::kFixed || mount.folder == "/") {
      table.fixedDisks.push_back(fixedDisk(mount));
      continue;
    }
    const std::string label = mount.label();
    // A share is identified by its source without the user, so that it counts as the same whoever
    // mounted it.
    table.volumes.push_back(
        {mount.folder, label.empty() ? platform::fileName(mount.folder) : label, type,
         mount.isSmb() ? mount.source : "",
         CXString(type == DriveType::kRemote ? std::string(platform::withoutUser(mount.source)) : mount.uuid()),
         mount.shownFolder});
    std::ranges::move(volumesOfDesktop(mount), std::back_inserter(table.volumes));
  }
  // Below a changed root, the system doesn't tell what is mounted there.
  if (!innermostOf(table.fixedDisks, "/")) table.fixedDisks.push_back(fixedDisk({.folder = "/"}));
  return std::make_shared<const VolumeTable>(std::move(table));
}

const Volume& VolumeTable::volumeOf(std::string_view path) const {
  const Volume* const innermost = innermostOf(volumes, path);
  return innermost ? *innermost : volumes.front();
}

const Volume& VolumeTable::diskOf(std::string_view path) const {
  const Volume& volume = volumeOf(path);
  const Volume* const disk = innermostOf(fixedDisks, path);
  // The system may hold the place of a volume with a mount of its own.
  return disk && (&volume == &volumes.front() || disk->root.size() > volume.root.size()) ? *disk : volume;
}

std::string VolumeTable::pathOnVolume(const std::string& path) const {
  const Volume& volume = volumeOf(path);
  // Only paths of the root volume can come out as shared here; the others go by their medium.
  const auto shared = volume.type == DriveType::kFixed ? ownNetworkName(path, shares) : std::nullopt;
  if (!shared) return volume.pathOnMedium(path);
  const std::string name = nativePath(*shared);
  const std::string_view below = splitNetworkName(name).second;
  // Drops the share's own name as well: //pc/photos/2020/a.jpg leaves /photos/2020/a.jpg, and then
  // /2020/a.jpg. For the share itself nothing remains.
  return std::string(below.substr(std::min(below.find('/', 1), below.size())));
}

std::optional<CXString> VolumeTable::LocalPathToUNCPath(const std::string& path) const {
  if (const Volume& volume = volumeOf(path); !volume.networkName.empty()) {
    // The result of pathBelow needs no test: the root volume, which also serves as fallback, has
    // no network name, and any other volume was chosen because it holds the path.
    return CXString(volume.networkName + std::string(*platform::pathBelow(path, volume.root)));
  }
  return ownNetworkName(path, shares);
}

std::optional<std::string> VolumeTable::UNCPathToLocalPath(const CXString& networkName) const {
  // This machine's own shares come first; mounted ones are tried only when none of those fits.
  if (CXString own; fsuUNCToLocalPathUnicode(networkName, &own, shares)) return nativePath(own);
  const std::string name = nativePath(networkName);
  const auto [server, path] = splitNetworkName(name);
  for (const Volume& volume : volumes) {
    // Volumes without a network name yield an empty server, which matches nothing.
    const auto [mountedServer, share] = splitNetworkName(volume.networkName);
    // Servers and shares are named without regard to case.
    if (!isOneServer(server, mountedServer) || !startsWith(path, share)) continue;
    // The share is cut from the path itself, in the caller's spelling, so that case cannot matter
    // here. What remains to be tested is that the name ends there: /photos2 is not below /photos.
    if (const auto below = platform::pathBelow(path, path.substr(0, share.size()))) {
      return volume.root + std::string(*below);
    }
  }
  return std::nullopt;
}

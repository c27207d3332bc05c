/*
 * Works out the names, dates and IDs by which a Macintosh client would know a file. Two functions
 * gather them into a MacFileInfo: one for shared volumes, which adds the parent's ID and, if it
 * can, the AFP data, and one for mounted volumes. Both split the path below the volume's folder
 * and take dates from the file system.
 */
#include "plugins/sdk/mac/mac_file_info.h"

#include <algorithm>
#include <ctime>

#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/sdk/sharing/file_sharing_info.h"

namespace {

constexpr int64_t kSecondsFrom1904To1970 = 2'082'844'800;
constexpr char kVolumeIconFile[] = "Icon\r";

std::optional<uint32_t> afpIdOf(const std::string& path) {
  const auto status = platform::fileStatus(path);
  // Keeps the low 32 bits of the inode number.
  return status ? std::optional(static_cast<uint32_t>(status->inode)) : std::nullopt;
}

}  // namespace

// "/srv/mac/Art/New/a.tif" below "/srv/mac/" gives the folders "Art:New" and the file "a.tif"; a
// file right in the root has no folders.
MacPath WindowsPathToMacPath(std::string_view path, std::string_view root) {
  while (root.ends_with('/')) root.remove_suffix(1);
  // Where pathBelow gives nothing, the whole path is used, less its leading slash.
  std::string_view below = platform::pathBelow(path, root).value_or(path);
  if (below.starts_with('/')) below.remove_prefix(1);
  const size_t lastSlash = below.rfind('/');
  if (lastSlash == below.npos) return {{}, below};
  std::string folders(below.substr(0, lastSlash));
  std::ranges::replace(folders, '/', ':');
  return {folders, below.substr(lastSlash + 1)};
}

std::optional<uint32_t> GetMacCreationDate(const std::string& path) {
  const auto status = platform::fileStatus(path);
  if (!status) return std::nullopt;
  // Fills the global timezone, the seconds west of UTC without summer time. One hour east it is
  // -3600, so subtracting it adds the hour.
  tzset();
  return static_cast<uint32_t>(status->created.seconds - timezone + kSecondsFrom1904To1970);
}

std::optional<AfpInfo> ReadAfpInfo(const std::string& path) {
  const auto id = afpIdOf(path);
  const auto finder = mac_data::readFinderInfo(path);
  return id && finder ? std::optional(AfpInfo{*id, *finder}) : std::nullopt;
}

std::optional<uint32_t> ReadFolderAfpId(const std::string& path) { return afpIdOf(platform::parentPath(path)); }

std::optional<MacFileInfo> GetSFMFileInfo(CFileSharingInfo& sharing, const std::string& path) {
  const auto volume = sharing.FindSFMVolumeForPath(path);
  const auto parentID = ReadFolderAfpId(path);
  if (!volume || !parentID) return std::nullopt;
  MacFileInfo info{volume->name, WindowsPathToMacPath(path, volume->folder)};
  info.parentID = *parentID;
  // Without a dated icon file, both dates stay 0 and the AFP data stays empty, but the names and
  // the parent's ID are still returned.
  if (const auto volumeDate = GetMacCreationDate(platform::joinPath(volume->folder, kVolumeIconFile))) {
    info.volumeDate = *volumeDate;
    info.afp = ReadAfpInfo(path);
    if (info.afp) info.fileDate = GetMacCreationDate(path).value_or(0);
  }
  return info;
}

std::optional<MacFileInfo> GetLocalVolumeInfo(const VolumeTable& volumes, const std::string& path) {
  const Volume& volume = volumes.volumeOf(path);
  const auto volumeDate = GetMacCreationDate(volume.root);
  const auto fileDate = GetMacCreationDate(path);
  // Here both dates are required, the volume's being that of its root folder.
  if (!volumeDate || !fileDate) return std::nullopt;
  return MacFileInfo{volume.label, WindowsPathToMacPath(path, volume.root), *volumeDate, *fileDate};
}

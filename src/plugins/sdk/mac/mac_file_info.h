// A file as a Macintosh names and dates it, which is what a reference for such a client is made from. The file
// system's number of a file stands for its AFP id. Safe on any thread.
#pragma once

#include <optional>
#include <string>

#include "plugins/sdk/mac/mac_data.h"

class CFileSharingInfo;
struct VolumeTable;

struct MacPath {
  CXString folders;  ///< Joined by colons, with none at either end.
  CXString file;
};

struct AfpInfo {
  uint32_t id = 0;
  FinderInfo finder;
};

/// Dates are local seconds since 1904.
struct MacFileInfo {
  CXString volumeName;
  MacPath path;
  uint32_t volumeDate = 0;
  uint32_t fileDate = 0;
  uint32_t parentID = 0;         ///< Only on a shared volume.
  std::optional<AfpInfo> afp{};  ///< Only on a shared volume that has an icon file to date it by.
};

/// The part of `path` below the volume's folder `root`.
MacPath WindowsPathToMacPath(std::string_view path, std::string_view root);
std::optional<uint32_t> GetMacCreationDate(const std::string& path);
/// Nothing for a file without Finder data.
std::optional<AfpInfo> ReadAfpInfo(const std::string& path);
/// Of the folder that holds the path.
std::optional<uint32_t> ReadFolderAfpId(const std::string& path);

/// For a file on a volume that this machine offers to Macintosh clients.
std::optional<MacFileInfo> GetSFMFileInfo(CFileSharingInfo& sharing, const std::string& path);
/// For a file on any mounted volume.
std::optional<MacFileInfo> GetLocalVolumeInfo(const VolumeTable& volumes, const std::string& path);

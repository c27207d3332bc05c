// "FileSharing.info", in which an administrator lists the volumes that a file server offers to Macintosh and Windows
// clients. It translates between the three names of one file, and follows changes of the file. Safe on any thread.
//
// A Unix path is the server's own bytes. Paths with a ".." component belong to no volume.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "base/text/encoding.h"

/// The names are in the entry's encoding.
struct tVolConfig {
  bool isMacintosh = false;
  std::string zoneName;
  std::string serverName;
  std::string volumeName;
  std::string volumePath;  ///< Ends with "/".
  int32_t encoding = kEncodingCodePage;
};

struct MacLocation {
  CXString zone;
  CXString server;
  CXString volume;
  CXString path;  ///< Folders and file, separated by colons.
};

struct MacVolume {
  CXString name;
  std::string folder;  ///< Ends with "/".
};

class CFileSharingInfo {
 public:
  /// The file in the installation's configuration folder.
  CFileSharingInfo();
  explicit CFileSharingInfo(std::string path) : path_(std::move(path)) {}

  /// The network name may be written with either kind of slash.
  std::optional<std::string> UNCToUnixPath(const CXString& networkName);
  std::optional<std::string> MacPathToUnixPath(const CXString& server, const CXString& volume, const CXString& path);
  std::optional<CXString> UnixPathToUNCPath(std::string_view path);
  std::optional<MacLocation> UnixPathToMacPath(std::string_view path);
  /// Sets the name also for a path on no volume, and then answers false.
  bool UnixPathToMacName(std::string_view path, CXString* name);

  /// As the first Macintosh entry has them, with "*" for any zone; false when there is no such entry.
  bool GetSFMZoneAndServer(CXString* zone, CXString* server);
  std::optional<MacVolume> FindSFMVolumeForPath(std::string_view path);

  Pack GetVolumeList();
  bool SaveVolumeList(PackView list);

 private:
  std::vector<tVolConfig> Reload();
  std::optional<std::string> pathOnVolume(bool macintosh, const CXString& server, const CXString& volume,
                                          std::u16string_view below);
  std::optional<tVolConfig> volumeHolding(bool macintosh, std::string_view path);

  const std::string path_;
  std::mutex lock_;
  std::pair<int64_t, uint32_t> modified_;
  std::vector<tVolConfig> volumes_;
};

// The volumes and shares of this machine, as they were a moment ago. A table never changes, so threads may share it.
#pragma once

#include <memory>

#include "base/file/volumes.h"

struct Volume {
  std::string root;
  CXString label;
  DriveType type = DriveType::kFixed;
  std::string networkName;        ///< "//server/share" for a mounted share.
  CXString uuid;                  ///< Of a network drive, what was mounted. Empty when it has none.
  std::string shownFolder = "/";  ///< The folder of the medium that appears at the root.

  /// Of a real path on this volume: from the medium's own root, however much of that is mounted.
  std::string pathOnMedium(std::string_view path) const;
};

/// Desktops show network shares, and the cameras and phones that hang on cables, as folders of one mount. Like cards,
/// these devices are used again and again, and name their files anew.
std::vector<Volume> volumesOfDesktop(const platform::Mount& mount);
/// Of a volume's root.
bool isDeviceOnCable(std::string_view root);

struct VolumeTable {
  /// Read anew when something has been mounted or unmounted, or the last one is some seconds old.
  static std::shared_ptr<const VolumeTable> current();
  static std::shared_ptr<const VolumeTable> read();

  /// The innermost volume that holds the path. Fixed disks are part of the root volume.
  const Volume& volumeOf(std::string_view path) const;
  /// The same, but with each fixed disk as a volume of its own.
  const Volume& diskOf(std::string_view path) const;
  /// Of a real path: from the root of its volume, or of what this computer shares, as others see it who mount that.
  std::string pathOnVolume(const std::string& path) const;

  /// The name under which other machines reach the path, if it has one.
  std::optional<CXString> LocalPathToUNCPath(const std::string& path) const;
  /// For a network name of a mounted share or of one of this machine's own.
  std::optional<std::string> UNCPathToLocalPath(const CXString& networkName) const;

  std::vector<Volume> volumes;  ///< The root comes first.
  Shares shares;
  std::vector<Volume> fixedDisks;  ///< One without a number goes by this computer's, and by its full paths.
};

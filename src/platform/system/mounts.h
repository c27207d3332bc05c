// The mounted file systems, and the folders that this machine shares over SMB. Each call reads the
// system's tables anew. Safe to call from any thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/file.h"

namespace platform {

struct Mount {
  /// A device, "//server/share" or "server:/export".
  std::string source;
  std::string folder;
  std::string type;
  /// The folder of the volume that appears there: a bind mount or a subvolume shows less than the whole.
  std::string shownFolder = "/";

  bool isSmb() const;
  bool isNetwork() const;
  /// Of the mount by which desktops show what somebody has opened over the network, and cameras.
  bool isOfDesktop() const;
  bool isOptical() const;
  bool isMemory() const;
  /// `devices` holds a link to each device's folder in the system's tree of devices.
  bool isRemovable(const std::string& devices = "/sys/class/block") const;
  /// The name that the volume itself carries; empty when it has none. `labels` holds a link to each labelled device.
  std::string label(const std::string& labels = "/dev/disk/by-label") const;
  /// What tells the volume from all others, in the same way. Formatting it gives it another.
  std::string uuid(const std::string& uuids = "/dev/disk/by-uuid") const;
};

/// In the order in which they were mounted.
std::vector<Mount> mounts(const char* table = "/proc/self/mountinfo");
/// The innermost mount that holds the absolute path.
std::optional<Mount> mountOf(std::string_view path, const char* table = "/proc/self/mountinfo");

/// Belongs to one thread at a time.
class MountWatch {
 public:
  /// Whether anything has been mounted or unmounted since the last call, or since the watch was made.
  bool hasChanged();

 private:
  const File table_ = File::open("/proc/self/mountinfo", FileAccess::kRead);
};

/// The source of a mount without the name of who has logged on for it: "nas:/photos" for "ann@nas:/photos". In
/// "ann@nas:photos" it tells whose folder that is, and stays.
std::string_view withoutUser(std::string_view source);

/// "//server/share" or "server:/", of a folder that desktops name after what somebody has opened there, as
/// "smb-share:server=nas,share=photos,user=ann" or "sftp:host=nas". Empty for any other name.
std::string sourceOfDesktop(std::string_view folderName);
/// The shares that a desktop shows below the mount, as if each were mounted there. None below any other mount.
std::vector<Mount> sharesOfDesktop(const Mount& mount);

/// What follows the folder in the path ("" or "/..."); nothing when the path lies outside it.
std::optional<std::string_view> pathBelow(std::string_view path, std::string_view folder);

struct Share {
  std::string name;
  std::string folder;
};

/// From Samba's configuration file and its folder of shares made by users.
std::vector<Share> sharedFolders(const std::string& configuration = "/etc/samba/smb.conf",
                                 const std::string& userShares = "/var/lib/samba/usershares");

}  // namespace platform

// The volumes that paths lie on, and the network names of paths. A network name has the form
// //server/share/folders/file. Nothing is reported. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/system/mounts.h"

enum class DriveType : int32_t {
  kUnknown = 0,
  kNoRoot = 1,
  kRemovable = 2,
  kFixed = 3,
  kRemote = 4,
  kOptical = 5,
  kMemory = 6
};

struct VolumeInformation {
  /// The name of the folder that the volume is mounted on; `kRootVolumeLabel` for the root.
  CXString label;
  CXString root;
  CXString fileSystem;
  uint32_t serialNumber = 0;
};

// These take any existing path on the volume.
DriveType GetDriveType_Unicode(const CXString& path);
bool GetVolumeInformation_Unicode(const CXString& path, VolumeInformation* information);
bool GetDiskFreeSpace_Unicode(const CXString& path, uint64_t* freeBytes);

/// What stands for this machine in network names: its name without the domain.
CXString GetLocalComputerName();
/// Whether the server of a network name is this machine. Others may reach it by its name, with or without the domain,
/// or by an address.
bool fsuIsThisComputer(const CXString& server);

/// The network name of a path on a mounted SMB share; a network name stays as it is.
bool ofiGetUniversalName(const CXString& path, CXString* networkName);

using Shares = std::vector<platform::Share>;

/// The `index`-th of this machine's shares whose folder holds the path; false when there is none.
bool fsuGetIndWinShare(const CXString& path, size_t index, CXString* shareName, CXString* shareFolder,
                       const Shares& shares = platform::sharedFolders());
/// The local path for a network name of one of this machine's shares; false for any other path.
bool fsuUNCToLocalPathUnicode(const CXString& networkName, CXString* localPath,
                              const Shares& shares = platform::sharedFolders());
bool fsuUNCToLocalPath(const char* networkName, char* buffer, size_t size);
/// For a native path below one of this machine's shares. The outermost of them counts.
std::optional<CXString> ownNetworkName(const std::string& path, const Shares& shares);
/// The name under which other machines reach the path, else the path itself.
CXString fsuGetCanonicalPathname(const CXString& path, const Shares& shares = platform::sharedFolders());

/// `nativePath`, with a network name of one of this machine's shares replaced by its local path.
std::string nativeLocalPath(const CXString& path);

// Where a Macintosh finds a file: the file server's volume to mount, the folders joined by colons, and what the Finder
// knows of the file. Each function answers an empty pack for a file that it is not for.
#pragma once

#include "interfaces/assets/remote_module.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/sdk/sharing/file_sharing_info.h"

namespace mac_reference_key {

inline constexpr FourCC kZone = "ZONE"_fcc;
inline constexpr FourCC kServer = "SERV"_fcc;
inline constexpr FourCC kServerAddress = "ASRV"_fcc;
inline constexpr FourCC kUser = "USER"_fcc;
inline constexpr FourCC kMountRecord = "VMNT"_fcc;
inline constexpr FourCC kVolume = "VNAM"_fcc;
inline constexpr FourCC kFolders = "FOLD"_fcc;
inline constexpr FourCC kFile = "FNAM"_fcc;
inline constexpr FourCC kParentID = "PDID"_fcc;
inline constexpr FourCC kVolumeDate = "VCRD"_fcc;
inline constexpr FourCC kFileID = "ID  "_fcc;
inline constexpr FourCC kType = "TYPE"_fcc;
inline constexpr FourCC kCreator = "CRAT"_fcc;
inline constexpr FourCC kFileDate = "FCRD"_fcc;
inline constexpr FourCC kIsEjectable = "EJCT"_fcc;
inline constexpr FourCC kDriver = "DRVR"_fcc;
/// In requests to servers.
inline constexpr FourCC kNetworkName = "UNC "_fcc;

}  // namespace mac_reference_key

/// With this a Macintosh mounts the volume. Names that are too long for it are cut.
std::vector<uint8_t> MakeAfpMountRecord(const CXString& zone, const CXString& server, const CXString& volume,
                                        const CXString& user);

/// For a file on a volume that this machine offers to Macintosh clients. `servers` may be null.
Pack MacRefFromSFMPath(CFileSharingInfo& sharing, const std::string& path, const CXString& user,
                       IRemoteModule* servers);
/// For a path on a server, as "FileSharing.info" lists its volumes.
Pack MacRefFromUnixPath(CFileSharingInfo& sharing, const std::string& path, const CXString& user,
                        IRemoteModule* servers);
Pack MacRefFromUNCPath(const CXString& networkName, IRemoteModule* servers);
/// For a file on a disc or another removable medium.
Pack MacRefFromLocalVolume(const VolumeTable& volumes, const std::string& path);

/// What a server answers.
Pack answerMacPathRequest(CFileSharingInfo& sharing, PackView request, IRemoteModule* servers);

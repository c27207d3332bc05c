// The file system of a server, for choosing a place there. Paths are in the server's own syntax. Safe to call from any
// thread.
#pragma once

#include "base/pack/pack_types.h"
#include "platform/com/unknown.h"

class CXString;
struct IPack;

/// The proxy, which offers IMessageClient.
inline constexpr CLSID CLSID_RemoteFileManagerClient = "9C099437-7092-4798-A478-C47688A9C2A9"_guid;
/// The stub, for clients of this machine's files.
inline constexpr CLSID CLSID_RemoteFileManagerServer = "5A3B9466-4FF6-4D56-BEBA-0F70C873D2D9"_guid;

namespace remote_file {

/// The platform of a server whose paths have drive letters and backslashes. All others have slashes.
inline constexpr int32_t kWindowsPlatform = 0;
inline constexpr int32_t kPosixPlatform = 1;

// The kinds of an entry.
inline constexpr int32_t kFile = 1;
inline constexpr int32_t kFolder = 2;
/// As a mask of kinds, fields or flags.
inline constexpr int32_t kAll = -1;

/// The bits that ask for items of an entry besides its name.
enum Field : int32_t {
  kWantKinds = 1,
  kWantAttributes = 2,
  kWantCreated = 4,
  kWantModified = 8,
  kWantAccessed = 16,
  kWantSize = 32,
};

// The items of an entry. Times are file times (see time_value.h), as doubles.
inline constexpr FourCC kName = "FNam"_fcc;
inline constexpr FourCC kKinds = "FTyp"_fcc;
inline constexpr FourCC kAttributes = "Attr"_fcc;
inline constexpr FourCC kCreated = "CrDa"_fcc;
inline constexpr FourCC kModified = "MoDa"_fcc;
inline constexpr FourCC kAccessed = "AcDa"_fcc;
inline constexpr FourCC kSize = "Size"_fcc;

// The items of a volume. The last two may be missing.
inline constexpr FourCC kVolumePath = "VPat"_fcc;
inline constexpr FourCC kVolumeName = "VNam"_fcc;
inline constexpr FourCC kVolumeDescription = "VInf"_fcc;

}  // namespace remote_file

struct IRemoteFileManager : IUnknown {
  static constexpr IID kIID = "33B8CD3B-E17C-48DC-9E3B-744B98CCA642"_guid;

  virtual HRESULT getPlatform(int32_t* platform) = 0;
  /// A list of the entries that have one of the `kinds`. The mask `fields` chooses their items besides the name.
  virtual HRESULT listFolder(const CXString& path, int32_t fields, int32_t kinds, const CXString& filter,
                             IPack** entries) = 0;
  virtual HRESULT listVolumes(IPack** volumes) = 0;
  virtual HRESULT getCurrentFolder(CXString* path) = 0;
  /// With a path in `*created`, that one is made, with a number added if it is taken. `created` may be null, and
  /// receives the path of the new folder.
  virtual HRESULT createFolder(const CXString& path, int32_t kind, int32_t flags, CXString* created) = 0;
  virtual HRESULT deleteFolder(const CXString& path) = 0;
  virtual HRESULT renameFolder(const CXString& path, const CXString& newPath) = 0;
  /// A record with the entry's kinds.
  virtual HRESULT getFileInfo(const CXString& path, IPack** information) = 0;
};

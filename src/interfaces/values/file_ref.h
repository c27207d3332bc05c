// Names a file or folder, in a form that can travel to another process (IObjectPack). One thread uses it at a time.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IDataStream;

inline constexpr CLSID CLSID_FileRef = "CDBCDDA0-4995-11D2-A7EF-0000C000CDD3"_guid;

/// Both writing modes also allow reading, and neither creates or empties the file.
enum class StreamMode : int32_t { kRead = 0, kWrite = 1, kReadWrite = 2 };

struct IFileRef : IUnknown {
  static constexpr IID kIID = "97A54433-4988-11D2-A7EF-0000C000CDD3"_guid;

  virtual HRESULT setFromFullPath(const CXString& path) = 0;
  /// The path as it was stored.
  virtual HRESULT getPath(CXString* path) = 0;
  /// The path at which the item is found now.
  virtual HRESULT resolve(CXString* path) = 0;
  virtual HRESULT getFileName(CXString* name) = 0;
  /// All bits are set for 4 GiB or more, and when the volume cannot be asked.
  virtual HRESULT getVolumeFreeSpace(uint32_t* bytes) = 0;

  /// Fails when the file exists.
  virtual HRESULT create() = 0;
  virtual HRESULT createFolder() = 0;
  virtual HRESULT deleteFile() = 0;
  /// A stream on a temporary file deletes it when released.
  virtual HRESULT openStream(StreamMode mode, IDataStream** stream) = 0;

  /// These two refuse a temporary file.
  virtual HRESULT exists(bool* exists) = 0;
  virtual HRESULT isOpen(bool* open) = 0;
  /// Whether the file can be read.
  virtual HRESULT canOpen(bool* possible) = 0;

  /// Creates the referenced file, or else one named after `name` (may be null) in the temporary folder.
  virtual HRESULT makeTemporary(const CXString* name) = 0;

  /// Seconds since 1970. Each pointer may be null; this platform has no Finder codes and reports all bits set.
  virtual HRESULT getFileInfo(uint32_t* created, uint32_t* modified, FourCC* type, FourCC* creator) = 0;
  virtual HRESULT setFileInfo(uint32_t created, uint32_t modified, FourCC type, FourCC creator) = 0;

  virtual HRESULT getParent(IFileRef** parent) = 0;
  /// From now on this object names the item `name` inside its folder.
  virtual HRESULT moveToChild(const CXString& name) = 0;

  HRESULT setFromFullPath2(const CXString& path) { return setFromFullPath(path); }
  HRESULT resolve2(CXString* path) { return resolve(path); }
};

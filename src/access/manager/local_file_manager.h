// This machine's file system, as a server offers it: the files and folders of its volumes. Folders that hold catalogs
// stay as they are. Safe to call from any thread.
#pragma once

#include "interfaces/database/remote_file_manager.h"
#include "platform/com/com_object.h"

class LocalFileManager final : public ComObject<IRemoteFileManager> {
 public:
  HRESULT getPlatform(int32_t* platform) override;
  /// The `filter` is not used.
  HRESULT listFolder(const CXString& path, int32_t fields, int32_t kinds, const CXString& filter,
                     IPack** entries) override;
  HRESULT listVolumes(IPack** volumes) override;
  HRESULT getCurrentFolder(CXString* path) override;
  HRESULT createFolder(const CXString& path, int32_t kind, int32_t flags, CXString* created) override;
  HRESULT deleteFolder(const CXString& path) override;
  HRESULT renameFolder(const CXString& path, const CXString& newPath) override;
  HRESULT getFileInfo(const CXString& path, IPack** information) override;
};

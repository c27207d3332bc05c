// The proxy of a server's file manager.
#pragma once

#include "access/remote/client_target_list.h"
#include "interfaces/database/remote_file_manager.h"

class CRemoteFileManagerClient final : public ComObject<IRemoteFileManager, IMessageClient>, public CClientTargetList {
 public:
  CRemoteFileManagerClient() : CGDBObject("RemoteFileManagerClient") {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT getPlatform(int32_t* platform) override;
  HRESULT listFolder(const CXString& path, int32_t fields, int32_t kinds, const CXString& filter,
                     IPack** entries) override;
  HRESULT listVolumes(IPack** volumes) override;
  HRESULT getCurrentFolder(CXString* path) override;
  HRESULT createFolder(const CXString& path, int32_t kind, int32_t flags, CXString* created) override;
  HRESULT deleteFolder(const CXString& path) override;
  HRESULT renameFolder(const CXString& path, const CXString& newPath) override;
  HRESULT getFileInfo(const CXString& path, IPack** information) override;
};

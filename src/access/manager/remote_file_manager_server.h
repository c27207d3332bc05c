// The stub through which a client chooses a place on this server. Everybody but a guest may look; only the
// administrator may change folders.
#pragma once

#include "access/remote/stub.h"
#include "interfaces/database/remote_file_manager.h"

class CRemoteFileManagerServer final : public remote::Stub<CRemoteFileManagerServer, IRemoteFileManager> {
 public:
  /// Serves the volumes of this machine until it is given another object.
  CRemoteFileManagerServer();

 private:
  static constexpr Right kLoggedOn = Right::kFirstOwn;

  std::span<const Message> messages() const override;
  bool mayUse(Right right, const Request& request) override;

  HRESULT getPlatform(const Request& request);
  HRESULT listFolder(const Request& request);
  HRESULT listVolumes(const Request& request);
  HRESULT getCurrentFolder(const Request& request);
  HRESULT createFolder(const Request& request);
  HRESULT deleteFolder(const Request& request);
  HRESULT renameFolder(const Request& request);
  HRESULT getFileInfo(const Request& request);
};

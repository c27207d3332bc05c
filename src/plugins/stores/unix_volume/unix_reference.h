// Where a file on a share lies for programs that run on the file server itself.
#pragma once

#include "plugins/sdk/sharing/volume_store.h"

inline constexpr CLSID CLSID_UnixVolumeStore = "C22551B1-11F7-11D4-9FC6-0080AD783050"_guid;

class CUnixFileAssetRef final : public CVolumeReference {
 public:
  CUnixFileAssetRef(VolumeStoreContext context, bool mayAskServers)
      : CVolumeReference(CLSID_UnixVolumeStore, std::move(context), mayAskServers) {}

  HRESULT GetPath(CXString* path) override;

 private:
  Pack describe(const std::string& path, const CXString& networkName) override;
  std::optional<CXString> location() const override;
  HRESULT reportUnreadable() const override;

  Pack RequestUnixRefFromServer(const CXString& networkName);
};

/// What a server answers; none for a file on none of its volumes.
Pack answerUnixPathRequest(CFileSharingInfo& sharing, PackView request);

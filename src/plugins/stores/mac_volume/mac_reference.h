// Tells Macintosh clients where a file lies. Only they can open it by this reference.
#pragma once

#include "plugins/sdk/sharing/volume_store.h"

// References carry this ID and the store is registered under it, so both must keep using the same
// one.
inline constexpr CLSID CLSID_MacVolumeStore = "A5298D51-4643-11D2-8F00-0000C0E166DC"_guid;

class CMacFileAssetRef final : public ComDerived<CVolumeReference, IPictara4ToAssetRef> {
 public:
  CMacFileAssetRef(VolumeStoreContext context, bool mayAskServers)
      : ComDerived(CLSID_MacVolumeStore, std::move(context), mayAskServers) {}

  HRESULT LoadFromMediaRefSlot(ConstHandle slot) override;
  HRESULT SaveToMediaRefSlot(Handle* slot) override;

 private:
  Pack describe(const std::string& path, const CXString& networkName) override;
  std::optional<CXString> location() const override;
  HRESULT reportUnreadable() const override;

  // Empty when the request cannot be built or no server has an answer; describe then goes on to
  // the next source.
  Pack RequestMacRefFromServer(const CXString& networkName, const CXString& user);
};

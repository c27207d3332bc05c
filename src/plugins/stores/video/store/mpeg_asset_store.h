// Lets each scene of a video be an asset of its own. Videos are only looked into when an option says so; scenes that a
// catalog has are found without it.
#pragma once

#include "interfaces/assets/network_stores.h"
#include "plugins/sdk/store/store_module.h"
#include "plugins/stores/video/scenes/scene_asset.h"

class CMPEGAssetStore final : public ComDerived<CContainerStoreModule, IOptionalContents, IMPEGAssetStore> {
 public:
  CMPEGAssetStore();

  HRESULT HasSetup() override { return S_OK; }
  HRESULT Setup(bool* optionsChanged) override;

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT GetAssetParserOfAsset(IAssetAccess* video, IAssetParser** parser) override;
  bool ListsContents() override;

  HRESULT GetStreamingServerURL(IAssetTag* record, const CXString& server, int32_t port, const CXString& path,
                                int32_t quality, CXString* url) override;

 private:
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override;
};

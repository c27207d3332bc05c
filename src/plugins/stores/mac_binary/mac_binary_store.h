// Makes the Macintosh file inside a MacBinary file an asset.
#pragma once

#include "plugins/sdk/store/store_module.h"

class CMacBinStore final : public CContainerStoreModule {
 public:
  CMacBinStore();

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) override;

 private:
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override;
};

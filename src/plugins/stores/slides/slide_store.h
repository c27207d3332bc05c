// Makes the slides of presentations assets of their own. A presentation and its slides share a category.
#pragma once

#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "plugins/sdk/store/store_module.h"

class CSlideDeckStore final : public ComDerived<CContainerStoreModule, IAssetStoreInAsset2, IOptionalContents> {
 public:
  CSlideDeckStore();

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) override;

  HRESULT CanChooseAssetInAsset(uint32_t flags, IAssetAccess* container) override;
  HRESULT ChooseAssetInAsset(uint32_t flags, const CXString& title, IAssetAccess* container, int32_t* option,
                             IAssetAccess** asset) override;
  HRESULT HasFileContainers(bool* has) override;
  bool ListsContents() override;

 private:
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override;
};

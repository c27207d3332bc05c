// Makes the pictures inside office documents assets, and files each document and its pictures under one category. The
// archives themselves are read by the store for ZIP archives. Any number of threads may use it.
#pragma once

#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/store/store_module.h"

class COpenDocumentAssetStore final : public CContainerStoreModule {
 public:
  COpenDocumentAssetStore();

  HRESULT GetAssetTypeCount(int32_t* count) override;
  HRESULT GetAssetTypeID(int32_t index, GUID* type) override;
  HRESULT GetAssetTypeName(const GUID& type, CXString* name, CXString* description) override;

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT GetAssetParserOfAsset(IAssetAccess* document, IAssetParser** parser) override;

 private:
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override;
};

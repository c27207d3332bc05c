// The filter for QuarkXPress documents, for the pages that asset stores offer of them, and for job tickets. What a
// plain file shows comes from its resource fork. Any number of threads may use it at once.
#pragma once

#include "interfaces/assets/multi_page_asset.h"
#include "interfaces/assets/quark_asset.h"
#include "plugins/filters/quark/quark_options.h"
#include "plugins/sdk/filter/filter_module.h"

class CQuarkDocReader final : public CFilterModule {
 public:
  CQuarkDocReader();

  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }
  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  void FillQuarkFields(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record);
  void fillFromServer(IAssetAccess* asset, IQuarkDDSAssetAccess* server, IMultiPageAssetAccess* pages,
                      IAssetInformation* record);
  void fillFromPages(IAssetAccess* asset, IMultiPageAssetAccess* pages, IAssetInformation* record);
  void fillFromDocument(IAssetAccess* asset, IQXPAssetAccess* access, IAssetInformation* record);
  uint32_t textLimit(IAssetInformation* record) const;
  void storeText(IMultiPageAssetAccess* pages, IAssetInformation* record);
  void ReadResourceFields(IAssetAccess* asset, IAssetInformation* record);
  void MakeQuarkThumbnail(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record);
  /// For a document without pages; null for a plain file.
  CInterfacePtr<IPixmap> previewOfDocument(IAssetAccess* source) const;
};

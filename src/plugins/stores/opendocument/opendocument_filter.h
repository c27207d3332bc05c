// The filter for the documents of office programs that are packed as ZIP archives: title, authors, dates, statistics,
// page size, fonts, text and thumbnail. Any number of threads may use it.
#pragma once

#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/stores/opendocument/document/document.h"

class COpenDocument_Filter final : public CFilterModule {
 public:
  COpenDocument_Filter();

  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  /// The thumbnail that the document brings with it.
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  CXString pathOf(IAssetAccess* asset);
  void storeValues(const tODFDocumentRec& document, int32_t format, IAssetInformation* record);
  void SetThumbnailField(IAssetAccess* asset, int32_t format, IODFAssetStore* packages, IAssetInformation* record);
  void SetReferencedAssetsField(const CXString& references, IAssetAccess* asset, IAssetInformation* record);
};

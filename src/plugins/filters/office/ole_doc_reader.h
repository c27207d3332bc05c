// The filter for compound files: documents of Word, Excel, PowerPoint and their like. It serves any number of threads,
// and other filters ask it for the thumbnails that a folder holds for their files.
#pragma once

#include "plugins/filters/office/thumbs_db.h"
#include "plugins/sdk/filter/filter_module.h"

class COleDocReader final : public ComDerived<CFilterModule, ICompoundDocumentFilter> {
 public:
  COleDocReader();

  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
  HRESULT GetStoredThumbnail(IAssetAccess* asset, IPixmap** thumbnail) override;

 private:
  void readDocument(IAssetAccess* asset, int32_t format, IAssetInformation* record);
  CInterfacePtr<IPixmap> iconFor(IAssetAccess* asset, int32_t format);

  ThumbsDb thumbsDb_;
};

// The filter for PDF files, for Illustrator files that are saved as PDF, and for images that a store offers from inside
// PDF files. Any number of threads may use it at once.
#pragma once

#include <mutex>

#include "interfaces/plugins/read_ahead.h"
#include "plugins/filters/pdf/pdf_document.h"
#include "plugins/sdk/filter/filter_module.h"

struct IPDFImageAssetAccess;

class CPdfInspector final : public ComDerived<CFilterModule, IFilterReadAhead> {
 public:
  CPdfInspector();

  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetFieldString(CXString* text) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
  HRESULT NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) override;

 private:
  /// The document, if it is of that format. `record` may be null.
  std::shared_ptr<PdfDocument> OpenPDFDocument(IAssetAccess* asset, int32_t format, IAssetInformation* record);

  void storeImage(IPDFImageAssetAccess* image, IAssetInformation* record);
  void callXmpReader(IAssetAccess* packet, IAssetInformation* record);
  /// False when the thumbnail is no more than an icon.
  bool MakePDFThumbnail(IAssetAccess* asset, PdfDocument& document, IAssetInformation* record);
  CInterfacePtr<IPixmap> storedThumbnail(PdfDocument& document);
  CInterfacePtr<IPixmap> preview(PdfDocument& document, IAssetAccess* asset);
  CInterfacePtr<IPixmap> illustratorPreview(PdfDocument& document, int32_t width, int32_t height);

  /// A document that one format has refused, for the other one, which is asked next.
  std::mutex lock_;
  CInterfacePtr<IAssetAccess> refusedAsset_;
  std::shared_ptr<PdfDocument> refused_;
  /// What the last document lay in. It may be gone.
  const IAssetAccess* takenAsset_ = nullptr;
};

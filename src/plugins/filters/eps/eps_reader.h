// The filter for EPS and Illustrator files. It keeps no state between calls, so any number of threads may use it.
#pragma once

#include "plugins/filters/eps/eps_document.h"
#include "plugins/sdk/filter/filter_module.h"

class CEpsReader final : public CFilterModule {
 public:
  CEpsReader();

  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
  HRESULT WriteAssetInformation(IAssetInformation* record, int32_t format, IAssetAccess* asset) override;

 private:
  /// Null for a foreign file, or one of the other format.
  std::unique_ptr<EPSDocument> open(IAssetAccess* asset, int32_t format, EPSExtent extent);
  /// Behind the marker that the IPTC filter knows. Empty when there are none.
  std::vector<uint8_t> CollectEPSIptc(IAssetAccess* asset, const tEPSDocInfo& info);
  void readEmbeddedMetadata(IAssetAccess* asset, EPSDocument& document, IAssetInformation* record);
  std::string withoutEmptiedTexts(const std::string& packet, IAssetInformation* record);
  void SetReferencedFiles(IAssetAccess* asset, const tEPSDocInfo& info, IAssetInformation* record);
  void ExtractEPSText(IAssetAccess* asset, int32_t format, EPSDocument& document, IAssetInformation* record);
  void MakeEPSThumbnail(IAssetAccess* asset, EPSDocument& document, IAssetInformation* record);
};

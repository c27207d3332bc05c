// The filter for the documents of seven generations of FreeHand. Any number of threads may use it at once.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

class CFhDocReader final : public CFilterModule {
 public:
  CFhDocReader();

  HRESULT HasFormatSetup(int32_t format) override;
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  void readDescription(IDataStream* document, IAssetInformation* record);
};

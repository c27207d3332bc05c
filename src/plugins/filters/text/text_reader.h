// The filter for plain text: a picture of the first page, and the text itself when the options ask for it. It reads
// its options at every call, and any number of threads may use it at once.
#pragma once

#include "interfaces/plugins/read_ahead.h"
#include "plugins/sdk/filter/filter_module.h"

class CTextReader final : public ComDerived<CFilterModule, IFilterReadAhead> {
 public:
  CTextReader();

  HRESULT HasFormatSetup(int32_t) override { return ProductHasUI() ? S_OK : S_FALSE; }
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
  HRESULT NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) override;
};

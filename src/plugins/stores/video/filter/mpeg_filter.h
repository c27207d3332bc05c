// Catalogs videos of many formats, and shows the scenes that the store of this plug-in finds in them. What it refuses,
// such as sound in a video's container, is left to the media filter.
#pragma once

#include "interfaces/plugins/read_ahead.h"
#include "plugins/sdk/filter/filter_module.h"

class CMPEGFilter final : public ComDerived<CFilterModule, IFilterReadAhead> {
 public:
  CMPEGFilter();

  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT HasFormatSetup(int32_t) override { return S_OK; }
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;

  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

  HRESULT NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) override;
};

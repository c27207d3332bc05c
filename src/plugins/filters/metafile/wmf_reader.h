// The filter for Windows metafiles: plain, enhanced and placeable.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

class CWmfReader final : public CFilterModule {
 public:
  CWmfReader();

  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
};

// The filter that reads the IPTC datasets of any file that has some. It writes only to an asset that is itself nothing
// but datasets. Any number of threads may use it.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

class CIptcReader final : public CFilterModule {
 public:
  CIptcReader();

  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT WriteAssetInformation(IAssetInformation* record, int32_t format, IAssetAccess* asset) override;
};

// The filter that reads the XMP packet of any file that has one. It never writes. Any number of threads may use it.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

class CXmpPacketReader final : public CFilterModule {
 public:
  CXmpPacketReader();

  /// The first value for a field wins, and that is to be XMP's rather than IPTC's.
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
};

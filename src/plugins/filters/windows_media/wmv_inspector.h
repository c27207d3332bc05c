// The filter for Windows Media files. Any number of threads may use it at once.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

inline constexpr CLSID CLSID_WmvInspector = "79D999C0-A3A4-47B8-A32D-AF8110FDAAAE"_guid;

class CWmvInspector final : public CFilterModule {
 public:
  CWmvInspector();

  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT HasFormatSetup(int32_t) override { return S_OK; }
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
};

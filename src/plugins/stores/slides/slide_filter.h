// Describes and shows presentations, and their slides.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

inline constexpr CLSID CLSID_SlideFilter = "ACEB752B-9A19-457F-879B-47237A1CC076"_guid;

class CPP_Filter final : public CFilterModule {
 public:
  CPP_Filter();

  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  void SetLinkedAssets(IAssetAccess* asset, const std::vector<CXString>& files, IAssetInformation* record) const;
};

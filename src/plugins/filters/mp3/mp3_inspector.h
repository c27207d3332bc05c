// The filter for MP3 files: their titles, covers and how the sound is stored. Any number of threads may use it at once.
#pragma once

#include "plugins/sdk/filter/filter_module.h"

inline constexpr CLSID CLSID_Mp3Inspector = "81BC1EA9-A59D-11D4-B6BD-0080AD7830A1"_guid;

class CMp3Inspector final : public CFilterModule {
 public:
  CMp3Inspector();

  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  /// What stands for a sound without a cover.
  CInterfacePtr<IPixmap> icon(IAssetAccess* asset);
};

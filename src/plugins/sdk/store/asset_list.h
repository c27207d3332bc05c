// A list of assets that are made when they are asked for, as a store hands it to the host.
#pragma once

#include <functional>

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/com_object.h"

struct AssetList {
  int32_t count = 0;
  /// Null, with the reason reported, for an asset that cannot be made.
  std::function<CInterfacePtr<IAssetAccess>(int32_t index)> make;
};

/// Hands out each asset once, as a file. One that cannot be made is passed over by the next call.
class CAssetListParser final : public ComObject<IAssetParser> {
 public:
  explicit CAssetListParser(AssetList list) : list_(std::move(list)) {}

  HRESULT Next(IAssetAccess** asset, GUID* type) override {
    *asset = nullptr;
    if (next_ >= list_.count) return S_FALSE;
    *type = kFileAssetType;
    return list_.make(next_++).handOut(asset);
  }

 private:
  const AssetList list_;
  int32_t next_ = 0;
};

class CAssetListCollection final : public ComObject<IAssetAccessCollection> {
 public:
  explicit CAssetListCollection(AssetList list) : list_(std::move(list)) {}

  HRESULT GetCount(int32_t* count) override {
    *count = list_.count;
    return S_OK;
  }
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override {
    return index >= 0 && index < list_.count ? list_.make(index).handOut(asset) : E_FAIL;
  }

 private:
  const AssetList list_;
};

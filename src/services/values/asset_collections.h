// Lists of assets in memory, as stores, actions and the cataloger take them. One thread uses a list at a time.
#pragma once

#include <vector>

#include "interfaces/assets/asset_action.h"
#include "platform/com/com_object.h"

/// A list that only its maker can add to.
class CAssetCollection final : public ComObject<IAssetAccessCollection> {
 public:
  void addAsset(IAssetAccess* asset) { assets_.emplace_back(asset); }

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

class CAssetCollection2 final : public ComObject<IAssetAccessCollection2> {
 public:
  static HRESULT CreateInstance(IAssetAccessCollection2** collection);

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;
  HRESULT Append(IAssetAccess* asset) override;
  HRESULT RemoveAt(int32_t index) override;
  HRESULT RemoveAll() override;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
};

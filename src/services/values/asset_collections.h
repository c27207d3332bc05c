// Lists of assets in memory, as stores, actions and the cataloger take them. One thread uses a list at a time.
#pragma once

#include <vector>

#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/asset_families.h"
#include "interfaces/catalog/asset_information.h"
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

class CAssetCollection2 final : public ComObject<IAssetAccessCollection2, IAssetFamilies, IAssetRecords> {
 public:
  static HRESULT CreateInstance(IAssetAccessCollection2** collection);

  /// For one that belongs to the last asset.
  void appendCompanion(IAssetAccess* asset);
  /// Of the last asset.
  void setRecord(IAssetInformation* record);

  HRESULT GetCount(int32_t* count) override;
  HRESULT GetItem(int32_t index, IAssetAccess** asset) override;
  HRESULT Append(IAssetAccess* asset) override;
  HRESULT RemoveAt(int32_t index) override;
  HRESULT RemoveAll() override;

  HRESULT BelongsToPrevious(int32_t index, bool* belongs) override;
  HRESULT GetRecord(int32_t index, IAssetInformation** record) override;

 private:
  std::vector<CInterfacePtr<IAssetAccess>> assets_;
  /// Of each asset, whether it belongs to the one before it.
  std::vector<bool> belongs_;
  std::vector<CInterfacePtr<IAssetInformation>> records_;
};

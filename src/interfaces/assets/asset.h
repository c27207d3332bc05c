// An asset as a record knows it: the references of every store, level by level. Level 0 is the outermost container.
#pragma once

#include "interfaces/assets/asset_ref.h"

struct IAsset : IUnknown {
  static constexpr IID kIID = "0D60B511-592F-11D2-8F1A-0000C0E166DC"_guid;

  virtual HRESULT SaveToStream(IDataStream* stream) = 0;
  virtual HRESULT LoadFromStream(IDataStream* stream) = 0;
  virtual HRESULT IsSameAsset(IAsset* other, int32_t mode, bool* same) = 0;
  /// Flags other than 0 let the stores ask the user.
  virtual HRESULT GetAssetAccess(uint32_t flags, IAssetAccess** access) = 0;
  virtual HRESULT SetFromAssetAccess(IAssetAccess* access) = 0;
  /// To level 0.
  virtual HRESULT AddAssetRef(IAssetRef* reference) = 0;
  virtual HRESULT GetLevelCount(int32_t* count) = 0;
  virtual HRESULT GetRefCount(int32_t level, int32_t* count) = 0;
  virtual HRESULT GetRef(int32_t level, int32_t index, IAssetRef** reference) = 0;
};

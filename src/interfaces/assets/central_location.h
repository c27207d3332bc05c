// What a store offers whose folders serve catalogs as their central asset location.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_ref.h"

/// `serverName` is empty for a local catalog.
struct IAssetAccess3 : IUnknown {
  static constexpr IID kIID = "E75A5AF0-5AA1-4FC6-B2E7-19196E0A3C77"_guid;

  virtual HRESULT registerCatalog(const CXString& catalogName, const CXString& serverName, bool takesAllAssets) = 0;
  virtual HRESULT unregisterCatalog(const CXString& catalogName, const CXString& serverName) = 0;
  /// Of the catalog that the asset belongs to.
  virtual HRESULT getCatalogName(CXString* catalogName) = 0;
};

/// A container that lies on a server, which makes its assets in a user's name.
struct IRemoteAssetContainer : IUnknown {
  static constexpr IID kIID = "AE98AE90-42D5-11D5-A0AF-0080AD783050"_guid;

  /// As IAssetAccess::CopyInto.
  virtual HRESULT CopyIntoAsUser(const GUID& type, int32_t reserved, IAssetAccess* source, const CXString& userName,
                                 IAssetAccess** copy) = 0;
};

struct IAssetRef3 : IUnknown {
  static constexpr IID kIID = "CDF52E02-49CD-4FB2-B0E9-E7077F5726FD"_guid;

  virtual HRESULT containsAssetRef(IAssetRef* other, bool* inside) = 0;
};

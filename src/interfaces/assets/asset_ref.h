// What a catalog keeps in order to find an asset again. One thread uses a reference at a time.
#pragma once

#include "base/memory/handle.h"
#include "interfaces/assets/asset_access.h"

/// One store's way to one level of an asset.
struct IAssetRef : IUnknown {
  static constexpr IID kIID = "0D60B510-592F-11D2-8F1A-0000C0E166DC"_guid;

  /// The store whose NewAssetRef loads the saved form.
  virtual HRESULT GetStoreClassID(CLSID* store) = 0;
  virtual HRESULT SaveToPack(IDataStream* stream) = 0;
  virtual HRESULT LoadFromPack(IDataStream* stream) = 0;
  /// For the user: what kind of reference this is, and where the asset lies.
  virtual HRESULT GetDisplayName(CXString* kind, CXString* location) = 0;
  /// Flags other than 0 let the store ask the user. An asset inside another one needs its `container`.
  virtual HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) = 0;
};

struct IWinFileAssetRef : IUnknown {
  static constexpr IID kIID = "BF843980-1E42-11D3-A025-0000C0E166DC"_guid;

  /// The network name where there is one.
  virtual HRESULT GetPath(CXString* path) = 0;
  virtual HRESULT SetPath(const CXString& path) = 0;
};

/// To and from the slots of the media references in version-4 catalogs.
struct IPictara4ToAssetRef : IUnknown {
  static constexpr IID kIID = "0D60B512-592F-11D2-8F1A-0000C0E166DC"_guid;

  virtual HRESULT LoadFromMediaRefSlot(ConstHandle slot) = 0;
  /// The caller owns the slot, which is in stored byte order.
  virtual HRESULT SaveToMediaRefSlot(Handle* slot) = 0;
};

/// A reference that is asked before the others of its level, and whose failure fails the level.
struct IAssetRef2 : IUnknown {
  static constexpr IID kIID = "55F7C770-4464-11D5-A0B3-0080AD783050"_guid;

  virtual HRESULT PrepareResolve(uint32_t flags, IAssetAccess* container) = 0;
};

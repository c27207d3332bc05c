// The bases of asset stores. A store overrides what it does; to everything else it answers no.
#pragma once

#include "interfaces/assets/asset_store.h"
#include "plugins/sdk/module/plug_in_module.h"

/// What a store answers whose assets are files, or pass for files.
namespace file_asset_type {

HRESULT GetCount(int32_t* count);
HRESULT GetID(int32_t index, GUID* type);
HRESULT GetName(const GUID& type, CXString* name, CXString* description);

}  // namespace file_asset_type

class CStoreModule : public ComDerived<CPlugInModule, IAssetStore> {
 public:
  using ComDerived::ComDerived;

  /// Fails for a host that is no asset-store manager.
  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }

  HRESULT GetAssetTypeCount(int32_t*) override { return E_NOTIMPL; }
  HRESULT GetAssetTypeID(int32_t, GUID*) override { return E_NOTIMPL; }
  HRESULT GetAssetTypeName(const GUID&, CXString*, CXString*) override { return E_NOTIMPL; }

  HRESULT GetAssetInformation(IAssetAccess*, IAssetInformation*) override { return S_OK; }
  HRESULT WriteAssetInformation(IAssetInformation*, IAssetAccess*) override { return E_NOTIMPL; }

  HRESULT CanCreateAssetRef() override { return S_FALSE; }
  HRESULT CreateAssetRef(IAssetAccess*, IAssetRef**) override { return E_NOTIMPL; }
  HRESULT NewAssetRef(IDataStream*, IAssetRef**) override { return E_NOTIMPL; }

  HRESULT CreateAssetAccess(const IID&, uint32_t, IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT CreateTemporaryAsset(IAssetAccess*, const IID&, IAssetAccess**) override { return E_NOTIMPL; }

  HRESULT CanChooseAsset(uint32_t) override { return S_FALSE; }
  HRESULT ChooseAsset(uint32_t, const CXString&, IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT CanBrowse(uint32_t) override { return S_FALSE; }
  HRESULT BrowseAssets(uint32_t, const CXString&, IAssetAccessCollection**) override { return E_NOTIMPL; }

  HRESULT CanAcceptDrop(IUnknown*, bool* accepted) override;
  HRESULT GetDroppedAssets(IUnknown*, IAssetAccessCollection**) override { return E_NOTIMPL; }
};

/// A store of assets that lie inside other assets: members of an archive, pictures of a document, scenes of a video. It
/// has to say how to list them (GetAssetParserOfAsset) and how to refer to one (newReference).
class CContainerStoreModule : public ComDerived<CStoreModule, IAssetStoreInAsset> {
 public:
  using ComDerived::ComDerived;

  /// Its categories are not those of the file system's folders.
  HRESULT GetFieldString(CXString* text) override;

  HRESULT GetAssetTypeCount(int32_t* count) override { return file_asset_type::GetCount(count); }
  HRESULT GetAssetTypeID(int32_t index, GUID* type) override { return file_asset_type::GetID(index, type); }
  HRESULT GetAssetTypeName(const GUID& type, CXString* name, CXString* description) override {
    return file_asset_type::GetName(type, name, description);
  }

  HRESULT CanCreateAssetRef() override { return S_OK; }
  HRESULT NewAssetRef(IDataStream* saved, IAssetRef** reference) override;
  /// E_NOTIMPL for an asset of another store.
  HRESULT CreateAssetRefInAsset(IAssetAccess* asset, IAssetRef** reference, IAssetAccess** container) override;

  HRESULT CanChooseAssetInAsset(uint32_t, IAssetAccess*) override { return S_FALSE; }
  HRESULT ChooseAssetInAsset(uint32_t, const CXString&, IAssetAccess*, int32_t*, IAssetAccess**) override {
    return E_NOTIMPL;
  }
  HRESULT CanBrowseInAsset(uint32_t, IAssetAccess*) override { return S_FALSE; }
  HRESULT BrowseAssetsInAsset(uint32_t, const CXString&, IAssetAccess*, int32_t*, IAssetAccessCollection**) override {
    return E_NOTIMPL;
  }

 protected:
  /// A reference to `asset`; null for an asset of another store. Without an asset, one that LoadFromPack is to fill.
  virtual CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) = 0;
};

// Leads between an asset and its tag file, "<name>.tag" in the same folder, so that the two are copied, moved,
// renamed and deleted together and filters can read what other programs left there. On write-back it notes in an
// existing tag file which records describe the asset; it makes none. Any number of threads may use it.
#pragma once

#include <mutex>

#include "interfaces/assets/metadata_bridge.h"
#include "plugins/sdk/module/plug_in_module.h"

enum class TagFileError : int32_t { kUnknownConversion = 7 };

class CPictara_Metadata final
    : public ComDerived<CPlugInModule, IAssetConvert, IExternalMetadata, IAssetMetadata, IAssetMetadata2> {
 public:
  CPictara_Metadata() : ComDerived() {}

  /// No asset needs converting before it is cataloged.
  HRESULT GetConversionName(IAssetAccess*, CXString*) override { return E_NOTIMPL; }
  /// The asset that is answered need not exist.
  HRESULT Convert(IAssetAccess* asset, uint32_t flags, const CXString& conversion, IAssetAccess** result) override;

  HRESULT IsMetadataAsset(IAssetAccess* asset, bool* isSideFile) override;
  HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) override;

  HRESULT WriteMetadata(CatalogReference catalog, int32_t recordID, IAssetInformation*, IAssetAccess* asset) override {
    return listRecord(asset, catalog, recordID, true);
  }
  HRESULT RemoveMetadata(CatalogReference catalog, int32_t recordID, IAssetInformation*, IAssetAccess* asset) override {
    return listRecord(asset, catalog, recordID, false);
  }

  // A tag file holds neither field values nor categories.
  HRESULT ReadMetadata(IAssetAccess*, CatalogReference, int32_t, IAssetInformation*) override { return S_OK; }
  HRESULT ReadCategoryMetadata(CatalogReference, int32_t, ICategoryInformation*) override { return S_OK; }
  HRESULT WriteCategoryMetadata(CatalogReference, int32_t, ICategoryInformation*) override { return S_OK; }
  HRESULT WriteCategoryMetadataTo(CatalogReference, int32_t, ICategoryInformation*, IAssetAccess*) override {
    return S_OK;
  }
  HRESULT RemoveCategoryMetadata(CatalogReference, int32_t, ICategoryInformation*) override { return S_OK; }

 private:
  HRESULT listRecord(IAssetAccess* asset, CatalogReference catalog, int32_t recordID, bool listed);

  std::mutex writing_;
};

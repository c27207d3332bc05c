// Leads from an asset to the XMP files beside it, in which other programs keep its ratings and developments:
// "a.jpg.xmp" and "a.xmp", and "a_01.jpg.xmp" with a second development of "a.jpg", unless there is an "a_01.jpg". They
// are cataloged like any other file. An "a.xmp" that names another extension is none of "a.jpg". No state.
#pragma once

#include "interfaces/assets/metadata_bridge.h"
#include "plugins/sdk/module/plug_in_module.h"

class CXmpFileBridge final : public ComDerived<CPlugInModule, IExternalMetadata2> {
 public:
  CXmpFileBridge() : ComDerived() {}

  HRESULT IsMetadataAsset(IAssetAccess*, bool* isSideFile) override;
  HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) override;
  HRESULT GetMetadataAssets(IAssetAccess* asset, IAssetAccessCollection2* sideFiles) override;
};

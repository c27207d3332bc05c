// Leads between an asset and its tag file, "<name>.tag" in the same folder, so that the two are copied, moved,
// renamed and deleted together and filters can read what other programs left there. Any number of threads may use it.
#pragma once

#include "interfaces/assets/metadata_bridge.h"
#include "plugins/sdk/module/plug_in_module.h"

enum class TagFileError : int32_t { kUnknownConversion = 7 };

class CPictara_Metadata final : public ComDerived<CPlugInModule, IAssetConvert, IExternalMetadata> {
 public:
  CPictara_Metadata() : ComDerived(u"DlgAboutTagFileBridge") {}

  /// No asset needs converting before it is cataloged.
  HRESULT GetConversionName(IAssetAccess*, CXString*) override { return E_NOTIMPL; }
  /// The asset that is answered need not exist.
  HRESULT Convert(IAssetAccess* asset, uint32_t flags, const CXString& conversion, IAssetAccess** result) override;

  HRESULT IsMetadataAsset(IAssetAccess* asset, bool* isSideFile) override;
  HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) override;
};

// Hands out the thumbnail that a record keeps, as a picture file. The record's own asset is not opened.
#pragma once

#include "interfaces/assets/asset_processor.h"
#include "plugins/sdk/module/plug_in_module.h"

inline constexpr CLSID CLSID_ThumbSource = "7A6B56C4-5756-4033-8CEA-6FB92DE36931"_guid;

class CThumbSource final : public ComDerived<CPlugInModule, IAssetProcessor, IParametersDialog> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }

  HRESULT GetProcessorFlags(uint32_t* flags) override;
  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination,
                  bool interactive, bool* created, IAssetAccess** result) override;

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;
};

// Leads between the two files of a picture, the fine one and the coarse one for layouts, and keeps one of them out of
// the catalog. Any number of threads may use it.
#pragma once

#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/assets/opi_processor.h"
#include "plugins/processors/opi/opi_asset.h"
#include "plugins/sdk/store/store_module.h"

class COpiConverter final
    : public ComDerived<CStoreModule, IAssetConvert, IAssetProcessor, IParametersDialog, IOPIAssetProcessor> {
 public:
  COpiConverter();

  HRESULT HasSetup() override { return S_OK; }
  HRESULT Setup(bool* optionsChanged) override;
  HRESULT GetFieldString(CXString* text) override;

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;

  /// Only for an asset whose wanted file is there. Asks the user, if the settings say so.
  HRESULT GetConversionName(IAssetAccess* asset, CXString* conversion) override;
  /// "GetHiRes" or "GetLowRes".
  HRESULT Convert(IAssetAccess* asset, uint32_t flags, const CXString& conversion, IAssetAccess** result) override;

  HRESULT GetProcessorFlags(uint32_t* flags) override;
  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination,
                  bool interactive, bool* created, IAssetAccess** result) override;

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;

  HRESULT GetOPIFileOffline(IAsset* asset, const CXString& conversion, uint32_t flags, IAssetAccess** result) override;

 private:
  HRESULT ConvertByPath(const CXString& path, const CXString& conversion, IAssetAccess** result) const;
  void ImportCompositeIPTC(IAssetAccess* composite, IAssetInformation* record) const;
  bool mayAsk() const;
};

// A processor that takes a text of parameters and converts nothing. Records and scripts may name it.
#pragma once

#include "interfaces/assets/asset_processor.h"
#include "plugins/sdk/module/plug_in_module.h"

class CVideoAssetProcessor final : public ComDerived<CPlugInModule, IAssetConvert2, IAssetConvert3, IAssetConvert4,
                                                     IAssetPackaging, IParametersDialog, IAssetProcessor> {
 public:
  CVideoAssetProcessor();

  HRESULT ConvertInto(IAssetAccess*, IAssetInformation*, const CXString&, IAssetAccess*, IAssetAccess**) override {
    return E_NOTIMPL;
  }
  /// Fails after a cancel, and where there is nobody to ask.
  HRESULT AskConvertParameters(CXString* parameters) override;
  HRESULT GetTargetInfo(IAssetAccess* source, const CXString& parameters, CXString* name, CXString* extension,
                        CXString* macType, CXString* macCreator) override;
  HRESULT GetTargetInfoForName(const CXString&, const CXString&, CXString*, CXString*, CXString*, CXString*) override {
    return E_NOTIMPL;
  }
  HRESULT PackAssets(IAssetAccessCollection*, IPackSDK*, IAssetAccess*, bool, IProgress*, bool*,
                     IAssetAccess**) override {
    return E_NOTIMPL;
  }

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK*, IPackSDK*) override { return E_NOTIMPL; }

  HRESULT Process(IAssetAccess*, IAssetInformation*, IPackSDK*, IAssetAccess*, bool, bool*, IAssetAccess**) override {
    return E_NOTIMPL;
  }
  HRESULT GetProcessorFlags(uint32_t* flags) override;
};

// The base of processors that turn one asset into another as a text of parameters tells them. The syntax of that text
// is the processor's own. The host asks in several ways, and all of them end in `convert`.
//
// For many assets in one result, add IAssetPackaging with `ComDerived`. A processor whose parameters are no text
// derives from CPlugInModule, and uses parameters.h and result_asset.h.
#pragma once

#include <optional>

#include "interfaces/assets/asset_processor.h"
#include "plugins/sdk/module/plug_in_module.h"
#include "plugins/sdk/processor/result_asset.h"

struct Conversion {
  IAssetAccess* source;
  IAssetInformation* record;  ///< Null where there is none.
  CXString parameters;        ///< Never empty, unless the defaults are.
  IAssetAccess* destination;  ///< The folder for the result.
};

class CConverterModule : public ComDerived<CPlugInModule, IAssetProcessor, IParametersDialog, IAssetConvert2,
                                           IAssetConvert3, IAssetConvert4> {
 public:
  using ComDerived::ComDerived;

  /// Fails for a host that is no asset-store manager.
  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }

  HRESULT GetProcessorFlags(uint32_t* flags) override;
  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination,
                  bool interactive, bool* created, IAssetAccess** result) override;

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;

  /// Asks the user when there are no parameters.
  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                      IAssetAccess* destination, IAssetAccess** result) override;
  HRESULT AskConvertParameters(CXString* parameters) override;

  HRESULT GetTargetInfo(IAssetAccess* source, const CXString& parameters, CXString* name, CXString* extension,
                        CXString* macType, CXString* macCreator) override;
  HRESULT GetTargetInfoForName(const CXString& sourceName, const CXString& parameters, CXString* name,
                               CXString* extension, CXString* macType, CXString* macCreator) override;

 protected:
  /// `*created` is true, and may be changed for a result that was there before.
  virtual HRESULT convert(const Conversion& job, bool* created, IAssetAccess** result) = 0;
  /// What `convert` would make of a source of that name; nothing when the parameters are wrong.
  virtual std::optional<TargetFile> targetFor(const CXString& sourceName, const CXString& parameters) = 0;
  /// Shows the parameters and answers the new ones; nothing after a cancel. Without any, it starts from those that the
  /// user has chosen last. Called on any thread, so it goes through `runModally`.
  virtual std::optional<CXString> askParameters(const CXString& current) = 0;
  virtual CXString defaultParameters() const { return {}; }

 private:
  /// `askParameters`, with a cancel reported.
  std::optional<CXString> ask(const CXString& current);
};

/// Empty when there is none; nothing when the pack cannot be read.
std::optional<CXString> parameterText(IPackSDK* parameters);

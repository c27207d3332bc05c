// Converts pictures into other formats and sizes. Any number of threads may convert at once; only requests from other
// machines are served one by one.
#pragma once

#include <mutex>

#include "interfaces/assets/asset_store.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/processors/pixel/conversion.h"
#include "plugins/processors/pixel/view_settings.h"
#include "plugins/sdk/processor/converter_module.h"

class CPixelConverter final : public ComDerived<CConverterModule, IParametersDialog3, IRemoteHandler, IRemoteHandler2> {
 public:
  CPixelConverter();

  /// Fails for a host without a filter manager.
  HRESULT Initialize(IUnknown* host, IOptions* options) override;

  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                      IAssetAccess* destination, IAssetAccess** result) override;

  HRESULT GetDialogFlags(uint32_t* flags) override { return CConverterModule::GetDialogFlags(flags); }
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override { return EditParameters3(source, result, {}); }
  HRESULT EditParameters3(IPackSDK* source, IPackSDK* result, const CXString& limits) override;

  /// Answers the content of the new file.
  HRESULT HandleRemoteRequest(const CLSID& module, const CXString& client, IDataStream* request,
                              IDataStream* reply) override;
  /// The same as a stream of its own; none, though it succeeds, when the asset lies on yet another machine.
  HRESULT OpenRemoteStream(const CLSID& module, const CXString& client, IDataStream* request, StreamMode mode,
                           IDataStream** stream) override;

 private:
  HRESULT convert(const Conversion& job, bool* created, IAssetAccess** result) override;
  std::optional<TargetFile> targetFor(const CXString& sourceName, const CXString& parameters) override;
  std::optional<CXString> askParameters(const CXString& current) override;
  CXString defaultParameters() const override { return CParameters().toText(); }

  /// Starts from what the user has chosen last, and keeps the choice. The record may be null.
  std::optional<CXString> RequestParameters(IAssetInformation* record);
  PictureDescription describe(IAssetInformation* record, bool withIptc) const;
  CInterfacePtr<IDataStream> convertForClient(IDataStream* request, bool* isReachable);

  std::mutex remoteLock_;
};

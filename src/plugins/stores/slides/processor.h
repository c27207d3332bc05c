// Builds presentations out of slides, whole presentations and pictures of any kind. A deck of that name that is in the
// folder already is added to.
#pragma once

#include <mutex>

#include "plugins/sdk/processor/converter_module.h"
#include "plugins/stores/slides/processor_parameters.h"

inline constexpr CLSID CLSID_SlideProcessor = "0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid;

class CPowerPointProcessor final : public ComDerived<CConverterModule, IAssetPackaging, IBatchConverter> {
 public:
  CPowerPointProcessor();

  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination,
                  bool interactive, bool* created, IAssetAccess** result) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;
  HRESULT PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters, IAssetAccess* destination, bool interactive,
                     IProgress* progress, bool* cancelled, IAssetAccess** result) override;
  HRESULT NewBatch(IConversionBatch** batch) override;
  HRESULT GetCollectingFile(const CXString& parameters, CXString* name) override;

  CPowerPointProcParams parametersIn(const CXString& text) const;

 private:
  HRESULT convert(const Conversion& job, bool* created, IAssetAccess** result) override;
  std::optional<TargetFile> targetFor(const CXString& sourceName, const CXString& parameters) override;
  std::optional<CXString> askParameters(const CXString& current) override;

  bool runSetup(CPowerPointProcParams& parameters) const;
  HRESULT process(IAssetAccess* source, IAssetInformation* record, const CPowerPointProcParams& parameters,
                  IAssetAccess* folder, bool* created, IAssetAccess** result);

  /// Two runs on one deck would undo each other's work.
  std::mutex working_;
};

// Packs assets into a ZIP archive in a folder: one, a list, or those of a whole run of conversions.
#pragma once

#include <mutex>

#include "plugins/processors/zip/packing_run.h"
#include "plugins/sdk/processor/converter_module.h"

inline constexpr CLSID CLSID_ZipProcessor = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;

class CZipProcessor final : public ComDerived<CConverterModule, IAssetPackaging, IBatchConverter> {
 public:
  HRESULT PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters, IAssetAccess* destination, bool interactive,
                     IProgress* progress, bool* cancelled, IAssetAccess** result) override;
  HRESULT NewBatch(IConversionBatch** batch) override;
  HRESULT GetCollectingFile(const CXString& parameters, CXString* name) override;

 private:
  HRESULT convert(const Conversion& job, bool* created, IAssetAccess** result) override;
  std::optional<TargetFile> targetFor(const CXString& sourceName, const CXString& parameters) override {
    return archiveFor(sourceName, parameters);
  }
  std::optional<CXString> askParameters(const CXString& current) override;
  /// Without a name, which would stand for an archive that the user has chosen.
  CXString defaultParameters() const override { return FormatZipParameters({}); }

  /// Two runs on one archive would undo each other's work.
  std::mutex packing_;
  std::mutex lock_;
  ZipParameters lastUsed_;
};

#include "plugins/processors/zip/zip_processor.h"

#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/values/progress.h"
#include "plugins/processors/zip/processor_error.h"

namespace {

/// False when one of the assets cannot be read.
bool prepareProgress(std::span<const AssetFamily> families, IProgress* progress) {
  int64_t steps = 0;
  for (const AssetFamily& family : families) {
    for (const auto& asset : family) {
      CInterfacePtr<IDataStream> data;
      if (FAILED(asset->OpenDataStream(StreamMode::kRead, data.out()))) return false;
      const auto size = streams::size(data);
      if (!size) return false;
      steps += packingSteps(*size);
    }
  }
  return SUCCEEDED(progress->setMaximum(static_cast<int32_t>(std::min<int64_t>(steps, INT32_MAX))));
}

class PackingBatch final : public ComObject<IConversionBatch> {
 public:
  explicit PackingBatch(IAssetStoreMgr* stores) : run_(stores) {}
  ~PackingBatch() { run_.finish(); }

  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                      IAssetAccess* destination, IAssetAccess** result) override {
    if (run_.add({source, record}, parameters, destination) != PackingResult::kAdded) return E_FAIL;
    return run_.archive().handOut(result);
  }
  HRESULT AddCompanion(IAssetAccess* file, const CXString& parameters, IAssetAccess* destination) override {
    return toResult(run_.add({file, nullptr}, parameters, destination) == PackingResult::kAdded);
  }
  HRESULT Finish() override { return toResult(run_.finish()); }

 private:
  PackingRun run_;
};

}  // namespace

HRESULT CZipProcessor::convert(const Conversion& job, bool* created, IAssetAccess** result) {
  const std::scoped_lock oneAtATime(packing_);
  PackingRun run(stores());
  if (run.add({job.source, job.record}, job.parameters, job.destination) != PackingResult::kAdded) return E_FAIL;
  *created = run.isNewArchive();
  return run.finish() ? run.archive().handOut(result) : E_FAIL;
}

HRESULT CZipProcessor::PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters, IAssetAccess* destination, bool,
                                  IProgress* progress, bool* cancelled, IAssetAccess** result) {
  const auto families = familiesOf(assets);
  auto text = parameterText(parameters);
  if (!text) return fail(ZipProcessorError::kBadParameters);
  if (text->isEmpty()) text = defaultParameters();
  if (!families || families->empty() || (progress && !prepareProgress(*families, progress))) return E_FAIL;

  const std::scoped_lock oneAtATime(packing_);
  PackingRun run(stores());
  PackingResult state = PackingResult::kAdded;
  for (auto family = families->begin(); family != families->end() && state == PackingResult::kAdded; ++family) {
    std::vector<PackedAsset> sources;
    for (const auto& asset : *family) sources.push_back({asset, nullptr, progress});
    state = run.add(sources, *text, destination);
  }
  if (cancelled) *cancelled = state == PackingResult::kCancelled;
  const bool finished = run.finish();
  if (!finished || state == PackingResult::kFailed) return E_FAIL;
  return run.archive() ? run.archive().handOut(result) : fail(Error::kUserCancel);
}

HRESULT CZipProcessor::NewBatch(IConversionBatch** batch) { return makeObject<PackingBatch>(stores()).handOut(batch); }

HRESULT CZipProcessor::GetCollectingFile(const CXString& parameters, CXString* name) {
  const auto settings = ParseZipParameters(parameters);
  const auto target = settings && settings->isNamed ? archiveFor({}, parameters) : std::nullopt;
  *name = target ? target->name : CXString();
  return toResult(settings.has_value());
}

std::optional<CXString> CZipProcessor::askParameters(const CXString& current) {
  ZipParameters shown;
  if (const auto given = current.isEmpty() ? std::nullopt : ParseZipParameters(current)) {
    shown = *given;
  } else {
    const std::scoped_lock guard(lock_);
    shown = lastUsed_;
    // Other files would be added to the last archive.
    shown.archiveName.clear();
  }
  const auto chosen = askForZipParameters(shown);
  if (!chosen) return std::nullopt;
  if (current.isEmpty()) {
    const std::scoped_lock guard(lock_);
    lastUsed_ = *chosen;
  }
  return FormatZipParameters(*chosen);
}

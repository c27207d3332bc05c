/*
 * Copies IPTC datasets into a record's description fields, and back. Reading accepts a stream that
 * is nothing but datasets, or else a block found inside another kind of file. Writing accepts only
 * the former: it parses the datasets, merges the record's values into them and replaces the data
 * if the result differs.
 */
#include "plugins/filters/iptc/iptc_reader.h"

#include <algorithm>
#include <functional>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/filter/data_replacement.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/metadata/description_fields.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/metadata/iptc_datasets.h"

namespace {

using metadata::DescriptionField;

constexpr tFormatInfoRec kFormats[] = {{"iptc", 200}};

/// Nothing unless the stream starts as datasets do.
std::optional<IptcDatasets> readBareDatasets(IDataStream* stream) {
  const ErrorSilencer silence;
  // One byte is enough to turn away most other files before anything is read whole.
  const auto first = filter::readHead(stream, 1);
  if (!first || first->empty() || first->front() != metadata::kIptcMarker.front()) return std::nullopt;
  const auto bytes = streams::readAll(stream, metadata::kLargestBlock);
  return bytes ? std::optional<IptcDatasets>(*bytes) : std::nullopt;
}

/// Other filters hand over the blocks that they find in their own files, and know whether those are whole.
bool isFile(IAssetAccess* asset) {
  CInterfacePtr<IAssetAccess> source = asset;
  if (const auto wrapper = queryInterface<IMultiTypeAsset>(asset)) wrapper->GetSourceAccess(source.out());
  return source.as<IWinFileAssetAccess>() != nullptr;
}

/// A record that knows its links says which fields go back, also to be removed; of any other, those with a value go.
bool takeValue(IAssetInformation* record, const DescriptionField& field, IptcDatasets& datasets) {
  bool present = false;
  if (FAILED(record->hasValue(field.uid, &present))) return false;
  bool wanted = present;
  const auto links = queryInterface<IAssetInformation2>(record);
  if (links && FAILED(links->isFieldWrittenBack(field.uid, &wanted))) return false;

  CXString value;
  if (wanted && present && FAILED(record->getString(field.uid, &value))) return false;
  // Equal texts are not set again, so an untouched field leaves its datasets alone.
  if (wanted && value != datasets.text(field.dataset)) datasets.setText(field.dataset, value, field.repeats);
  return true;
}

}  // namespace

CIptcReader::CIptcReader() : CFilterModule(metadata::kDescriptionFieldTable, kFormats) {}

HRESULT CIptcReader::GetAssetInformation(IAssetAccess* asset, int32_t, IAssetInformation* record) {
  const auto stream = filter::openData(asset);
  if (!stream) return E_FAIL;
  auto datasets = readBareDatasets(stream);
  if (datasets) {
    if (datasets->isWhole() && isFile(asset)) filter::noteReadableFile(record);
  } else {
    const std::vector<uint8_t> block = metadata::findIptcDatasets(stream);
    // Also true for an empty block, so finding nothing and finding only zeros both count as having
    // no datasets.
    if (std::ranges::all_of(block, std::logical_not())) return E_NOTIMPL;
    datasets.emplace(block);
  }
  if (datasets->empty()) return E_FAIL;
  for (const DescriptionField& field : metadata::kDescriptionFields) {
    if (FAILED(SetStringField(record, field.uid, datasets->text(field.dataset)))) return E_FAIL;
  }
  return S_OK;
}

HRESULT CIptcReader::WriteAssetInformation(IAssetInformation* record, int32_t, IAssetAccess* asset) {
  filter::DataReplacement successor(asset);
  // The silencer ends with this lambda, so errors while merging or committing are still reported.
  auto datasets = [&] {
    const ErrorSilencer silence;
    return readBareDatasets(filter::openData(asset));
  }();
  // Datasets that are not whole are refused, because writing back only what was parsed could drop
  // the rest of the data.
  if (!datasets || !datasets->isWhole()) return E_NOTIMPL;

  // Taken from the parsed datasets rather than the raw stream, so both sides of the later
  // comparison are serialized in the same way.
  const std::vector<uint8_t> before = datasets->toBytes();
  for (const DescriptionField& field : metadata::kDescriptionFields) {
    // Stopping halfway does no harm to the asset, as only the local datasets have changed so far.
    if (!takeValue(record, field, *datasets)) return E_FAIL;
  }
  const std::vector<uint8_t> after = datasets->toBytes();
  // When nothing has changed, commit is not called and the result is still success.
  return toResult(after == before || successor.commit(after));
}

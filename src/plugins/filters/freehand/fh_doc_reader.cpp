/*
 * Recognises FreeHand documents, describes them and shows the preview they contain. Both entry
 * points go through openDocument, which compares the first bytes and, for formats that share one
 * signature, looks for a telling dataset. The same distinction then decides where the preview
 * comes from and whether there are texts to pass to the IPTC reader. No state is kept between
 * calls except the options, which are loaded when needed.
 */
#include "plugins/filters/freehand/fh_doc_reader.h"

#include "base/error/error.h"
#include "base/system/desktop.h"
#include "base/thread/thread_action.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/filters/freehand/freehand_pixmap.h"
#include "plugins/filters/freehand/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/metadata/anpa_utils.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/module/setup_dialog.h"

namespace {

using namespace record_field_uid;

// The format number is an index into this table and into kSignatures, so the two must keep the
// same order. FreeHand 3 shows why the signatures stand apart: its type here is FHD3, but its
// files start with FH31.
constexpr tFormatInfoRec kFormats[] = {{"fh5", 10014, "AGD1", "FH50"},  {"fh7", 10015, "AGD2", "FH70"},
                                       {"fh8", 10016, "AGD3", "FH80"},  {"fh9", 10017, "AGD4", "FH90"},
                                       {"fh10", 10018, "AGD5", "FH10"}, {"fh3", 10019, "FHD3", "FHA3"},
                                       {"fh11", 10020, "AGD6", "FH11"}};

/// What a document of each format starts with. Those without are told apart by their datasets.
constexpr std::string_view kSignatures[] = {"AGD1", "AGD2", "AGD3", "AGD4", "", "FH31", ""};
static_assert(std::size(kSignatures) == std::size(kFormats));

constexpr tFieldInfoRec kFields[] = {{kThumbnail, BaseType::kPicture, 10010}, {kFileFormat, BaseType::kString, 10011}};
constexpr int32_t kDefaultPicture = 106;

struct DatasetID {
  uint8_t record;
  uint8_t number;

  bool matches(const CANPAUtils::DataSet& dataset) const {
    return dataset.record == record && dataset.number == number;
  }
};
constexpr DatasetID kProgram{1, 30};
constexpr DatasetID kDrawing{8, 10};
constexpr DatasetID kPreview{PreviewDataset::kRecord, PreviewDataset::kNumber};

bool startsWith(const std::vector<uint8_t>& data, std::string_view text) {
  return data.size() >= text.size() && std::ranges::equal(std::span(data).first(text.size()), bytesOf(text));
}

// True for fh10 and fh11, whose entries in kSignatures are empty. The format must already be in
// range.
bool hasDatasets(int32_t format) { return kSignatures[format].empty(); }

// Either dataset is enough. For fh11 the program dataset must begin with "FreeHand11", made from
// the extension without "fh", or the drawing must begin with "AGD6".
bool isMarkedAs(IDataStream* document, const tFormatInfoRec& format) {
  const std::string program = "FreeHand" + std::string(format.extension.substr(2));
  CANPAUtils datasets(document);
  while (const auto next = datasets.GetNextDataSet()) {
    if (kProgram.matches(*next) && startsWith(next->data, program)) return true;
    if (kDrawing.matches(*next) && startsWith(next->data, format.macType)) return true;
  }
  return false;
}

/// The open document, if it is of that format.
CInterfacePtr<IDataStream> openDocument(IAssetAccess* asset, int32_t format) {
  constexpr uint64_t kLeastSize = 5;
  if (format < 0 || format >= std::ssize(kFormats)) return nullptr;
  // Comparing the first bytes comes before opening the data, so files of other kinds are turned
  // away early.
  if (!filter::startsWith(asset, hasDatasets(format) ? kDatasetsSignature : kSignatures[format])) return nullptr;
  const ErrorSilencer silence;
  const auto document = filter::openData(asset);
  // Every signature has four bytes, so a file that consists of nothing else is refused.
  if (!document || streams::size(document).value_or(0) < kLeastSize) return nullptr;
  return !hasDatasets(format) || isMarkedAs(document, kFormats[format]) ? document : nullptr;
}

CInterfacePtr<IPixmap> preview(IDataStream* document, int32_t format) {
  return hasDatasets(format) ? newDatasetPreview(document) : newTrailerPreview(document);
}

CXString pathOf(IAssetAccess* asset) {
  const auto file = filter::sourceOf(asset).as<IWinFileAssetAccess>();
  CXString path;
  return file && SUCCEEDED(file->GetPath(&path)) ? path : CXString();
}

}  // namespace

CFhDocReader::CFhDocReader() : CFilterModule(kFields, kFormats) {}

HRESULT CFhDocReader::HasFormatSetup(int32_t) { return ProductHasUI() ? S_OK : S_FALSE; }

HRESULT CFhDocReader::FormatSetup(int32_t, bool* optionsChanged) {
  editOptions<CFhDocReaderSetupDlg>(kFreeHandOptions, options(), optionsChanged);
  return S_OK;
}

HRESULT CFhDocReader::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CFhDocReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto document = openDocument(asset, format);
  if (!document) return E_FAIL;
  SetFileFormatField(record, format);
  if (filter::wants(record, kThumbnail)) {
    auto picture = preview(document, format);
    // A document without a usable preview still gets a picture, so a missing preview does not make
    // the call fail.
    if (!picture) picture = filter::builtInPixmap(kDefaultPicture);
    if (picture) record->setPixmap(kThumbnail, picture);
  }
  if (hasDatasets(format)) readDescription(document, record);
  return S_OK;
}

/// The IPTC filter gets the datasets without the drawing and its preview, which may be large.
void CFhDocReader::readDescription(IDataStream* document, IAssetInformation* record) {
  const ErrorSilencer silence;
  // The copy begins with the IPTC marker, and the datasets are appended behind it.
  const auto copy = newMemoryStream(metadata::kIptcMarker);
  if (!copy) return;
  CANPAUtils source(document);
  CANPAUtils target(copy);
  while (const auto next = source.GetNextDataSet()) {
    // The drawing comes after all texts.
    if (kDrawing.matches(*next)) filter::noteReadableFile(record);
    // The loop goes on after the drawing, so datasets behind it would be copied too.
    if (kPreview.matches(*next) || kDrawing.matches(*next)) continue;
    // When a dataset can't be appended, the incomplete copy is dropped and the record gets none of
    // its texts.
    if (!target.AppendDataSet(next->record, next->number, next->data)) return;
  }
  CInterfacePtr<IAssetAccess> datasets;
  if (SUCCEEDED(CreateStreamAsset(copy, nullptr, datasets.out()))) {
    // The result is not passed on: GetAssetInformation succeeds even if the texts can't be read.
    CallIptcReader(datasets, FilterDirection::kRead, record);
  }
}

HRESULT CFhDocReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                     void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  const auto document = openDocument(asset, format);
  if (!document) return E_FAIL;
  // Without a user interface the option is ignored and the preview is returned as usual.
  if (ProductHasUI() && kFreeHandOptions.load(options()).opensDocuments) {
    const CXString path = pathOf(asset);
    // Only a document with a file path can be opened in its program, so one from another source
    // fails here.
    if (path.isEmpty()) return E_FAIL;
    callInMainThread([&] { return ShellExecute_Unicode(path); });
    // The user sees the document elsewhere, so the missing preview is no failure to report.
    return fail(Error::kUserCancel);
  }
  const auto picture = preview(document, format);
  return picture ? filter::handOutObject(picture, object) : plug_in::fail(plug_in::KitError::kNoImage);
}

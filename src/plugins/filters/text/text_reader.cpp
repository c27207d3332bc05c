#include "plugins/filters/text/text_reader.h"

#include "interfaces/fields/common_fields.h"
#include "plugins/filters/text/plain_text.h"
#include "plugins/filters/text/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/module/setup_dialog.h"

namespace {

using namespace record_field_uid;
using enum BaseType;

constexpr double kResolution = 72;
constexpr tFormatInfoRec kFormats[] = {{"txt", 200, "TEXT", "R*ch"}};
constexpr tFieldValueRec kColorModes[] = {
    {color_mode::kBlackAndWhite, 504}, {color_mode::kGrayscale, 505}, {color_mode::kColor, 506}};

constexpr tFieldInfoRec kFields[] = {
    {kHorizontalResolution, kReal, 507},
    {kVerticalResolution, kReal, 508},
    {kWidth, kReal, 509},
    {kHeight, kReal, 510},
    {kFileFormat, kString, 501},
    {kThumbnail, kPicture, 500},
    {kColorMode, kStringList, 503, kColorModes},
    {kDocumentText, kString, 502},
};

}  // namespace

CTextReader::CTextReader() : CFilterModule(kFields, kFormats) {}

HRESULT CTextReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto stream = plain_text::open(asset);
  if (!stream) return E_FAIL;
  const auto chosen = kPlainTextOptions.load(options());

  // Once the asset is text, a value that cannot be stored does not fail the record.
  SetFileFormatField(record, format);
  for (const GUID& field : {kHorizontalResolution, kVerticalResolution}) filter::storeReal(record, field, kResolution);
  for (const GUID& field : {kWidth, kHeight}) filter::storeReal(record, field, chosen.previewSize / kResolution);
  filter::storeEntry(record, kColorMode, color_mode::kBlackAndWhite);
  if (chosen.copyText && filter::wants(record, kDocumentText)) {
    SetStringField(record, kDocumentText, plain_text::excerpt(stream, chosen));
  }
  if (filter::wants(record, kThumbnail)) {
    if (const auto page = plain_text::renderPreview(stream, chosen.previewSize)) record->setPixmap(kThumbnail, page);
  }
  return S_OK;
}

HRESULT CTextReader::GetAssetObject(IAssetAccess* asset, int32_t, const IID& iid, int32_t, int32_t, void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  const auto stream = plain_text::open(asset);
  if (!stream) return E_FAIL;
  return filter::handOutObject(plain_text::renderPreview(stream, kPlainTextOptions.load(options()).previewSize),
                               object);
}

HRESULT CTextReader::FormatSetup(int32_t, bool* optionsChanged) {
  return editOptions<CPlainTextSetupDlg>(kPlainTextOptions, options(), optionsChanged);
}

#include "plugins/filters/text/text_reader.h"

#include "interfaces/fields/common_fields.h"
#include "plugins/filters/text/plain_text.h"
#include "plugins/filters/text/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/module/setup_dialog.h"

namespace {

using namespace record_field_uid;

constexpr tFormatInfoRec kFormats[] = {{"txt", 200, "TEXT", "R*ch"}};
constexpr auto kFields =
    joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({{kDocumentText, BaseType::kString, 502}}));

}  // namespace

CTextReader::CTextReader() : CFilterModule(kFields, kFormats) {}

HRESULT CTextReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto stream = plain_text::open(asset);
  if (!stream) return E_FAIL;
  const auto chosen = kPlainTextOptions.load(options());

  // Once the asset is text, a value that cannot be stored does not fail the record.
  SetFileFormatField(record, format);
  if (chosen.copyText && filter::wants(record, kDocumentText)) {
    SetStringField(record, kDocumentText, plain_text::excerpt(stream, chosen));
  }
  const auto side = static_cast<uint32_t>(chosen.previewSize);
  filter::storePicture(record, {side, side}, {}, color_mode::kBlackAndWhite,
                       [&] { return plain_text::renderPreview(stream, chosen.previewSize); });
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

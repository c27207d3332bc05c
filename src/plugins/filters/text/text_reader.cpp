/*
 * Answers the host's requests about a text asset: its record, its pixmap, work to be done ahead,
 * and the options dialog. The first three each open the asset through plain_text::open(), which
 * gives no stream for anything but text, and load the options afresh. NewReadAhead() renders the
 * page early, and GetAssetInformation() takes that result if it still fits, or else renders the
 * page itself.
 */
#include "plugins/filters/text/text_reader.h"

#include "interfaces/fields/common_fields.h"
#include "plugins/filters/text/plain_text.h"
#include "plugins/filters/text/setup_dialog.h"
#include "plugins/sdk/filter/early_result.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

using namespace record_field_uid;

constexpr tFormatInfoRec kFormats[] = {{"txt", 200, "TEXT", "R*ch"}};
constexpr auto kFields =
    joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({{kDocumentText, BaseType::kString, 502}}));

// The size travels with the picture because the options may change between the early rendering and
// its use.
struct EarlyPage {
  plain_text::PageSize size;
  std::optional<media::Picture> picture;
};

plain_text::PageSize thumbnailOf(const CPlainTextOptions& chosen, IOptions* options) {
  return {chosen.previewSize, static_cast<int32_t>(filter::thumbnailSize(options))};
}

CInterfacePtr<IPixmap> toPixmap(std::optional<media::Picture> page) {
  return page ? makeObject<CGWorldPixmap>(std::move(*page)) : nullptr;
}

}  // namespace

CTextReader::CTextReader() : ComDerived(kFields, kFormats) {}

HRESULT CTextReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto stream = plain_text::open(asset);
  if (!stream) return E_FAIL;
  const auto chosen = kPlainTextOptions.load(options());

  // Once the asset is text, a value that cannot be stored does not fail the record.
  SetFileFormatField(record, format);
  if (filter::wants(record, kDocumentText)) {
    CPlainTextOptions text = chosen;
    // With copying off, the options contribute a limit of 0. If the resulting limit is 0, the
    // stream is not read for text at all.
    text.maximumLength = filter::textLimit(record, {kDocumentText}, chosen.copyText ? chosen.maximumLength : 0);
    if (text.maximumLength > 0) SetStringField(record, kDocumentText, plain_text::excerpt(stream, text));
  }
  const auto side = static_cast<uint32_t>(chosen.previewSize);
  // The record gets the size of the full page, although the stored picture may be smaller.
  filter::storePicture(record, {side, side}, {}, color_mode::kBlackAndWhite, [&] {
    const plain_text::PageSize size = thumbnailOf(chosen, options());
    auto early = filter::takeReadAhead<EarlyPage>(record, asset);
    // An early page of the right size is final even if its picture is empty: a failed rendering is
    // not tried again.
    return toPixmap(early && early->size == size ? std::move(early->picture) : plain_text::renderPreview(stream, size));
  });
  return S_OK;
}

HRESULT CTextReader::NewReadAhead(IAssetAccess* asset, int32_t, IReadAhead** work) {
  auto stream = plain_text::open(asset);
  if (!stream) return S_FALSE;
  const plain_text::PageSize size = thumbnailOf(kPlainTextOptions.load(options()), options());
  // The work owns its stream and a copy of the sizes, so it does not need the options when it runs
  // later.
  return filter::newReadAhead(asset,
                              [stream = std::move(stream), size] {
                                return std::optional(EarlyPage{size, plain_text::renderPreview(stream, size)});
                              })
      .handOut(work);
}

HRESULT CTextReader::GetAssetObject(IAssetAccess* asset, int32_t, const IID& iid, int32_t, int32_t, void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  const auto stream = plain_text::open(asset);
  if (!stream) return E_FAIL;
  const int32_t side = kPlainTextOptions.load(options()).previewSize;
  // The same side is given for page and picture, so this pixmap is not shrunk to the thumbnail
  // size.
  return filter::handOutObject(toPixmap(plain_text::renderPreview(stream, {side, side})), object);
}

HRESULT CTextReader::FormatSetup(int32_t, bool* optionsChanged) {
  return editOptions<CPlainTextSetupDlg>(kPlainTextOptions, options(), optionsChanged);
}

/*
 * Recognises QuarkXPress documents, their pages, served documents and job tickets, and fills a
 * record or hands out a preview for them. GetAssetInformation treats job tickets apart; for the
 * rest CheckAssetFormat must accept the format before FillQuarkFields picks a source by the
 * interfaces the wrapped asset offers: a server, pages, or the document with its resource fork.
 * The thumbnail comes last and falls back from page previews to the document's preview and then a
 * type icon. GetAssetObject makes the same check and a similar search, without the icon.
 */
#include "plugins/filters/quark/quark_doc_reader.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/text/code_page.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/values/pack.h"
#include "plugins/filters/quark/document_preview.h"
#include "plugins/filters/quark/document_record.h"
#include "plugins/filters/quark/job_ticket.h"
#include "plugins/filters/quark/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/postscript/ps_data.h"

namespace {

using namespace record_field_uid;

// The values are positions in kFormats, so both lists must keep the same order.
enum Format : int32_t { kDocumentFile, kPage, kServerDocument, kJobTicket };

constexpr GUID kTicketTemplates = "D3710EDC-CB49-423F-825E-43E866CB758F"_guid;
// The page index by which a served asset says that it stands for the document and not for one
// page.
constexpr int32_t kWholeDocument = -1;

constexpr tFormatInfoRec kFormats[] = {
    {"qxd", 200, "XDOC", "XPR3"}, {"", 201}, {"qxd", 202}, {"xml", 203, "XML ", "MSIE"}};
constexpr auto kFields = joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({
                                                                {kFonts, BaseType::kString, 508},
                                                                {kKeywords, BaseType::kString, 509},
                                                                {kPageCount, BaseType::kInteger, 507},
                                                                {kColors, BaseType::kString, 511},
                                                                {kRelatedSubAssets, BaseType::kData, 502},
                                                                {kTicketTemplates, BaseType::kString, 512},
                                                                {kDocumentText, BaseType::kString, 513},
                                                            }));

using Asset = CInterfacePtr<IAssetAccess>;

bool isDocument(IAssetAccess* asset) { return QXPIsDocumentFile(filter::openData(asset)); }

// True for an asset inside a container that is a document by its data. A container offering
// IQXPAssetAccess does not count.
bool isInDocument(IAssetAccess* asset) {
  const auto inside = queryInterface<IAssetAccessInAsset>(asset);
  Asset container;
  return inside && SUCCEEDED(inside->GetContainerAsset(container.out())) && container &&
         !container.as<IQXPAssetAccess>() && isDocument(container);
}

bool isPage(IAssetAccess* source, IMultiPageAssetAccess* pages) {
  // Comes before the test for pages, since such an asset is a page even without
  // IMultiPageAssetAccess.
  if (queryInterface<IQXPAssetAccess>(source) && isDocument(source)) return true;
  int32_t index = kWholeDocument;
  if (!pages) return false;
  // Outside a server the container decides; on a server the index does, and -1 is left to
  // kServerDocument.
  if (!queryInterface<IQuarkDDSAssetAccess>(source)) return isInDocument(source);
  return SUCCEEDED(pages->GetPageIndex(&index)) && index != kWholeDocument;
}

/// For every format but job tickets. `source` is what the host has wrapped in `asset`.
bool CheckAssetFormat(int32_t format, IAssetAccess* asset, IAssetAccess* source) {
  // Most files are none of ours, which shows without opening them anew.
  if (filter::isPlainFile(asset)) return format == kDocumentFile && isDocument(asset);
  // An asset with IQXPAssetAccess is refused here because isPage claims it; otherwise one asset
  // would fit two formats.
  if (format == kDocumentFile) return !queryInterface<IQXPAssetAccess>(source) && isDocument(asset);
  const auto pages = queryInterface<IMultiPageAssetAccess>(source);
  if (format == kPage) return isPage(source, pages);
  int32_t index = 0;
  return format == kServerDocument && pages && queryInterface<IQuarkDDSAssetAccess>(source) &&
         SUCCEEDED(pages->GetPageIndex(&index)) && index == kWholeDocument;
}

// Null when there are no pages or the call fails, so callers can try one source after another.
CInterfacePtr<IPixmap> MakeQuarkPreview(IMultiPageAssetAccess* pages, int32_t kind, int32_t size) {
  CInterfacePtr<IPixmap> preview;
  return pages && SUCCEEDED(pages->GetPreview(kind, size, preview.out())) ? preview : nullptr;
}

CXString fromMacRoman(ByteSpan bytes) {
  constexpr uint32_t kMacRoman = 10000;
  const auto text = text::fromCodePage(kMacRoman, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  return text ? CXString(*text) : CXString();
}

/// In inches. Nothing for a text without a unit, or with anything but a plain number before it.
std::optional<double> ParseMeasurement(std::string_view text) {
  constexpr double kCentimetres = 2.54;
  constexpr double kMillimetres = 25.4;
  constexpr size_t kBlankAndUnit = 3;
  const auto endsWith = [&](char first) {
    // Setting bit 0x20 turns capitals into small letters, so "CM" passes too. The size test
    // refuses a bare "cm", which has no room for a number.
    return text.size() >= kBlankAndUnit && (text[text.size() - 2] | 0x20) == first && (text.back() | 0x20) == 'm';
  };
  // A unit of 1 means that no metric unit was found; the text must then end with the inch mark.
  const double unit = endsWith('c') ? kCentimetres : endsWith('m') ? kMillimetres : 1;
  if (unit == 1 && !text.ends_with('"')) return std::nullopt;
  // "2.54 cm" loses three characters and gives 2.54 / 2.54 = 1 inch; "8.5" with an inch mark loses
  // one and stays 8.5.
  text.remove_suffix(unit == 1 ? 1 : kBlankAndUnit);
  // A decimal comma or a sign makes the whole text invalid instead of being cut off at that point.
  if (text.find_first_not_of("0123456789.") != text.npos) return std::nullopt;
  return PSGetReal(text) / unit;
}

std::optional<double> readMeasurement(CMacResFile& fork, int16_t id) {
  Handle data = nullptr;
  if (!fork.GetResource("STR "_fcc, id, &data)) return std::nullopt;
  ByteReader reader(handleBytes(data));
  // The resource is a Pascal string: one byte of length, then the text. A length beyond the data
  // makes the reader fail, and there is no measurement.
  const std::string_view text = reader.text(reader.u8());
  return reader.ok() ? ParseMeasurement(text) : std::nullopt;
}

CXString readKeywords(CMacResFile& fork) {
  constexpr int16_t kKeywordList = 20000;
  Handle data = nullptr;
  if (!fork.GetResource("STR#"_fcc, kKeywordList, &data)) return {};
  // A big-endian count of 16 bits comes first, then that many Pascal strings: the bytes 0, 1, 3,
  // "red" are one keyword.
  ByteReader reader(handleBytes(data), ByteOrder::kBig);
  std::u16string keywords;
  // The loop also ends when the reader fails, so a count larger than the data cannot keep it
  // going; keywords read before that are kept.
  for (uint16_t left = reader.u16(); left > 0 && reader.ok(); --left) {
    const ByteSpan text = reader.bytes(reader.u8());
    if (text.empty()) continue;
    if (!keywords.empty()) keywords += u"\r\n";
    keywords += fromMacRoman(text).view();
  }
  return keywords;
}

}  // namespace

CQuarkDocReader::CQuarkDocReader() : CFilterModule(kFields, kFormats) {}

// Job tickets have no settings, and without a user interface no format has a dialog to show.
HRESULT CQuarkDocReader::HasFormatSetup(int32_t format) {
  return format != kJobTicket && ProductHasUI() ? S_OK : S_FALSE;
}

HRESULT CQuarkDocReader::FormatSetup(int32_t format, bool* optionsChanged) {
  *optionsChanged = false;
  // The flag has been cleared by now, so the caller finds a defined value even when there is no
  // dialog.
  if (format == kJobTicket) return E_NOTIMPL;
  return editOptions<CQXPSetupDlg>(kQXPSettings, options(), optionsChanged);
}

HRESULT CQuarkDocReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const ErrorSilencer silence;
  if (format == kJobTicket) {
    const auto stream = filter::openData(asset);
    const auto ticket = stream ? openJobTicket(stream) : nullptr;
    if (!ticket) return E_FAIL;
    SetFileFormatField(record, format);
    // The user's text limit is not applied to tickets; their text is stored whole.
    if (filter::wants(record, kDocumentText)) SetStringField(record, kDocumentText, readJobTicketText(stream));
    SetStringField(record, kTicketTemplates, templatesOf(ticket));
    return S_OK;
  }
  // The interfaces that tell the formats apart are asked of the wrapped asset, while data is
  // opened through the outer one.
  const Asset source = filter::sourceOf(asset);
  if (!CheckAssetFormat(format, asset, source)) return E_FAIL;
  SetFileFormatField(record, format);
  FillQuarkFields(asset, source, record);
  return S_OK;
}

void CQuarkDocReader::FillQuarkFields(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record) {
  const auto pages = queryInterface<IMultiPageAssetAccess>(source);
  // The server has to be asked first, because a served asset can offer pages as well and would
  // then be taken for a plain page.
  if (const auto server = queryInterface<IQuarkDDSAssetAccess>(source)) {
    fillFromServer(asset, server, pages, record);
  } else if (pages) {
    fillFromPages(asset, pages, record);
  } else {
    // The document's own record is optional here; the resource fork is read whether or not the
    // asset gives access to one.
    if (const auto access = queryInterface<IQXPAssetAccess>(source)) fillFromDocument(asset, access, record);
    ReadResourceFields(asset, record);
  }
  MakeQuarkThumbnail(asset, source, record);
}

void CQuarkDocReader::fillFromServer(IAssetAccess* asset, IQuarkDDSAssetAccess* server, IMultiPageAssetAccess* pages,
                                     IAssetInformation* record) {
  CInterfacePtr<IPack> document;
  if (SUCCEEDED(server->GetDocumentRecord(document.out()))) {
    // One page is only the starting value. A count in the document's record replaces it, so this
    // must stay ahead of QXPSetDocumentFields.
    record->setLong(kPageCount, 1);
    QXPPlace place;
    // A failed call may have left anything in the number, so it is set back to 0, the first
    // layout.
    if (FAILED(server->GetLayoutNumber(&place.layout))) place.layout = 0;
    if (!pages || FAILED(pages->GetPageIndex(&place.page))) place.page = 0;
    // A whole document has no page number.
    place.page = std::max(place.page, 0);
    QXPSetDocumentFields(document, asset, stores(), place, record);
  }
  // The text comes from the pages interface and is stored even when the document's record could
  // not be had.
  if (pages) storeText(pages, record);
}

void CQuarkDocReader::fillFromPages(IAssetAccess* asset, IMultiPageAssetAccess* pages, IAssetInformation* record) {
  // The asset is a single page, whatever the length of its document.
  record->setLong(kPageCount, 1);
  double width = 0;
  double height = 0;
  double horizontal = 0;
  double vertical = 0;
  int32_t colorMode = 0;
  if (SUCCEEDED(pages->GetPageInfo(&width, &height, &horizontal, &vertical, &colorMode))) {
    filter::storeReal(record, kWidth, width);
    filter::storeReal(record, kHeight, height);
    filter::storeReal(record, kHorizontalResolution, horizontal);
    filter::storeReal(record, kVerticalResolution, vertical);
    filter::storeEntry(record, kColorMode, colorMode);
  }
  storeText(pages, record);
  CXString text;
  // Fonts and placed files are asked for only when the record wants them, as the field test comes
  // first in each condition.
  if (filter::wants(record, kFonts) && SUCCEEDED(pages->GetFonts(&text))) SetStringField(record, kFonts, text);
  if (filter::wants(record, kRelatedSubAssets) && SUCCEEDED(pages->GetReferencedFiles(&text))) {
    setReferencedFiles(stores(), asset, text, record);
  }
}

void CQuarkDocReader::fillFromDocument(IAssetAccess* asset, IQXPAssetAccess* access, IAssetInformation* record) {
  int32_t first = 0;
  int32_t second = 0;
  CInterfacePtr<IQXPDocument> document;
  CInterfacePtr<IPack> contents;
  if (FAILED(access->GetSelectors(&first, &second)) || FAILED(access->GetDocument(document.out())) || !document) return;
  // The limit goes along with the request, so the document is told how much text is wanted before
  // it builds its record.
  const uint32_t limit = textLimit(record);
  if (FAILED(document->GetDocumentRecord(first, second, static_cast<int32_t>(limit), contents.out()))) return;
  // The empty place means the first layout and the whole document.
  QXPSetDocumentFields(contents, asset, stores(), {}, record);
}

uint32_t CQuarkDocReader::textLimit(IAssetInformation* record) const {
  // The cast loses nothing, since textLimit() gives 0 for a negative or switched-off length.
  const auto chosen = static_cast<uint32_t>(kQXPSettings.load(options()).textLimit());
  return filter::textLimit(record, {kDocumentText}, chosen);
}

void CQuarkDocReader::storeText(IMultiPageAssetAccess* pages, IAssetInformation* record) {
  const uint32_t limit = textLimit(record);
  CXString text;
  // With a limit of 0 the text is not even fetched.
  if (limit == 0 || !filter::wants(record, kDocumentText) || FAILED(pages->GetText(&text))) return;
  // Counts UTF-16 units: "the text" with a limit of 3 is stored as "the".
  SetStringField(record, kDocumentText, text.view().substr(0, limit));
}

void CQuarkDocReader::ReadResourceFields(IAssetAccess* asset, IAssetInformation* record) {
  constexpr int16_t kWidthText = 10000;
  constexpr int16_t kHeightText = 10001;
  constexpr double kPointsPerInch = 72;
  CMacResFile fork;
  // A file without a readable resource fork adds nothing here, and what is already in the record
  // stays.
  if (!fork.Open(asset)) return;
  filter::noteReadableFile(record);
  if (filter::wants(record, kKeywords)) SetStringField(record, kKeywords, readKeywords(fork));

  const uint32_t limit = textLimit(record);
  if (limit > 0 && filter::wants(record, kDocumentText)) {
    constexpr FourCC kText = "TEXT"_fcc;
    Handle data = nullptr;
    // Two fixed ids are tried in order, then the text resource at index 0, whatever its id.
    if (fork.GetResource(kText, 1000, &data) || fork.GetResource(kText, 20000, &data) ||
        fork.GetIndResource(kText, 0, &data)) {
      const ByteSpan bytes = handleBytes(data);
      // Cutting bytes before decoding cannot split a character, because Mac Roman has one byte for
      // each.
      SetStringField(record, kDocumentText, fromMacRoman(bytes.first(std::min<size_t>(bytes.size(), limit))));
    }
  }

  const auto width = readMeasurement(fork, kWidthText);
  const auto height = readMeasurement(fork, kHeightText);
  // Width and height are stored together or not at all, so one unreadable measurement drops both,
  // and the resolution with them.
  if (!width || !height) return;
  filter::storeReal(record, kWidth, *width);
  filter::storeReal(record, kHorizontalResolution, kPointsPerInch);
  filter::storeReal(record, kHeight, *height);
  filter::storeReal(record, kVerticalResolution, kPointsPerInch);
}

CInterfacePtr<IPixmap> CQuarkDocReader::previewOfDocument(IAssetAccess* source) const {
  const auto access = queryInterface<IQXPAssetAccess>(source);
  // Assets with pages are left out, since their previews come from GetPreview.
  if (!access || queryInterface<IMultiPageAssetAccess>(source)) return nullptr;
  return kQXPSettings.load(options()).previewChoice == 0 ? previewWrittenBy(access, stores())
                                                         : previewOfFileBehind(access);
}

void CQuarkDocReader::MakeQuarkThumbnail(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record) {
  if (!filter::wants(record, kThumbnail)) return;
  // Stays 0, the first kind, when the option has no stored value.
  int32_t wanted = 0;
  option_values::read(options(), option_id::kThumbnailSource, &wanted);
  const auto pages = queryInterface<IMultiPageAssetAccess>(source);
  auto thumbnail = MakeQuarkPreview(pages, wanted, static_cast<int32_t>(filter::thumbnailSize(options())));
  // Tries the kinds not yet asked for: after a wanted 0 only 1 is left, after 1 only 0. These
  // calls pass 0 instead of the chosen thumbnail size.
  for (const int32_t kind : {0, 1}) {
    if (!thumbnail && kind != wanted) thumbnail = MakeQuarkPreview(pages, kind, 0);
  }
  if (!thumbnail) thumbnail = previewOfDocument(source);
  // The icon is a last resort for the thumbnail alone; GetAssetObject never offers it as a
  // preview.
  if (!thumbnail) GetTypeIconPixmap(asset, {u"qxd", u"XDOC", u"XPR3"}, thumbnail.out());
  if (thumbnail) record->setPixmap(kThumbnail, thumbnail);
}

HRESULT CQuarkDocReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                        void** object) {
  // Only pixmaps can be had, and job tickets have none. The width and height asked for are not
  // used.
  if (iid != IPixmap::kIID || format == kJobTicket) return E_NOTIMPL;
  const ErrorSilencer silence;
  const Asset source = filter::sourceOf(asset);
  if (!CheckAssetFormat(format, asset, source)) return E_FAIL;
  const auto pages = source.as<IMultiPageAssetAccess>();
  // Kind 0 is preferred here regardless of the thumbnail option, and 1 is the substitute.
  auto preview = MakeQuarkPreview(pages, 0, 0);
  if (!preview) preview = MakeQuarkPreview(pages, 1, 0);
  if (!preview) preview = previewOfDocument(source);
  return filter::handOutObject(std::move(preview), object);
}

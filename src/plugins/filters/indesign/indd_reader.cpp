/*
 * Reads InDesign documents and their single pages into a record and supplies their previews. After
 * the format check, a Source holds either the page's own interface or the notes read from the
 * document, and everything later depends on which of the two is set. Pages are asked for each
 * value in turn, while documents give theirs through InddRecord, followed by their XMP packet.
 * Both kinds share the code for referenced files and the search for a preview.
 */
#include "plugins/filters/indesign/indd_reader.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/multi_page_asset.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/indesign/indesign_pixmap.h"
#include "plugins/filters/indesign/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/references/referenced_assets.h"

namespace {

using namespace record_field_uid;
using enum BaseType;

// The values are indexes into kFormats, so the two must keep the same order.
enum Format : int32_t { kDocument, kPage };

constexpr GUID kLayerCount = "25EDAA81-0EBB-11D4-9041-0080AD80C556"_guid;
constexpr double kPointsPerInch = 72;

constexpr tFormatInfoRec kFormats[] = {{"indd", 200, "InDd", "InDn"}, {"", 201}};
constexpr auto kFields = joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({
                                                                {kRelatedSubAssets, kData, 10021},
                                                                {kSoftware, kString, 10014},
                                                                {kFonts, kString, 10016},
                                                                {kPageCount, kInteger, 2000},
                                                                {kLayerCount, kInteger, 10013},
                                                                {kDocumentText, kString, 10022},
                                                            }));

/// What lies at the head of documents of all versions, or else of the first ones.
bool isDocument(IAssetAccess* asset) {
  constexpr size_t kHeadSize = 128;
  constexpr std::string_view kName = "DOCUMENT";
  constexpr std::string_view kSignature = "\x06\x06\xED\xF5";
  constexpr std::pair<size_t, char> kEarlyMarks[] = {{4, 'V'},  {16, 'A'}, {20, 'L'}, {24, 'I'},
                                                     {32, 'D'}, {40, 'A'}, {48, 'T'}, {56, '1'}};
  // One byte more than needed is requested, so a file of exactly 128 bytes is refused. All
  // comparisons below end by byte 100 and thus stay inside the head.
  const filter::Head head(asset, kHeadSize + 1);
  if (head.bytes().size() <= kHeadSize) return false;
  const ByteReader reader(head.bytes());
  const auto hasText = [&](size_t offset, std::string_view text) {
    return reader.readerAt(offset, text.size()).text(text.size()) == text;
  };
  if (hasText(0, kSignature) && hasText(16, kName)) return true;
  // Early documents have the name at 92 instead of 16. Each mark is a whole 32-bit number: the one
  // at 4 must equal 0x56, the code of V, so a V followed by other text does not match.
  return hasText(92, kName) && std::ranges::all_of(kEarlyMarks, [&](const auto& mark) {
           return reader.readerAt(mark.first, 4).u32() == static_cast<uint32_t>(mark.second);
         });
}

// A page has no signature of its own. It counts as one when the asset that contains it can be
// obtained and passes isDocument.
bool isPage(IAssetAccess* asset) {
  const ErrorSilencer silence;
  const auto page = filter::sourceAs<IMultiPageAssetAccess>(asset);
  const auto inside = page.as<IAssetAccessInAsset>();
  CInterfacePtr<IAssetAccess> document;
  return inside && SUCCEEDED(inside->GetContainerAsset(document.out())) && document && isDocument(document);
}

bool isOfFormat(IAssetAccess* asset, int32_t format) {
  return format == kDocument ? isDocument(asset) : format == kPage && isPage(asset);
}

// The count decides whether anything is stored, and the value is what gets stored. They differ for
// layers, where a count of 1 stores 0 but a count of 0 stores nothing.
void storePositive(IAssetInformation* record, const GUID& field, int32_t count, int32_t value) {
  if (count > 0 && filter::wants(record, field)) record->setLong(field, value);
}

// The side is stored in inches together with 72 as its resolution: 612 points become 8.5 inches.
// An unknown side leaves both fields alone.
void storeSide(IAssetInformation* record, std::optional<int32_t> points, const GUID& side, const GUID& resolution) {
  if (!points) return;
  filter::storeReal(record, resolution, kPointsPerInch);
  filter::storeReal(record, side, *points / kPointsPerInch);
}

}  // namespace

CInddReader::CInddReader() : CFilterModule(kFields, kFormats) {}

HRESULT CInddReader::HasFormatSetup(int32_t) { return ProductHasUI() ? S_OK : S_FALSE; }

HRESULT CInddReader::FormatSetup(int32_t, bool* optionsChanged) {
  return editOptions<CInDesignSetupDlg>(kInDesignOptions, options(), optionsChanged);
}

HRESULT CInddReader::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

// Once the format is confirmed, the call succeeds even if the notes can't be read; the record then
// has fewer fields.
HRESULT CInddReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (!isOfFormat(asset, format)) return E_FAIL;
  SetFileFormatField(record, format);
  Source source{.page = filter::sourceAs<IMultiPageAssetAccess>(asset)};
  // The interface decides here, not the format number: an asset that offers pages is never read
  // through InddRecord.
  if (source.page) {
    storePage(source.page, asset, record);
    storeThumbnail(source, record);
    return S_OK;
  }
  if (auto notes = InddRecord::read(stores(), asset, false)) {
    filter::noteReadableFile(record);
    // The notes are shared because the preview is handed the same ones, while this method still
    // needs them for the XMP packet.
    source.notes = std::make_shared<const InddRecord>(std::move(*notes));
    storeNotes(*source.notes, asset, record);
  }
  storeThumbnail(source, record);
  CInterfacePtr<IAssetAccess> packet;
  // The packet comes last, after the fields from the notes and the thumbnail. Whether its filter
  // succeeds does not change the result.
  if (source.notes && !source.notes->xmpPacket().empty() &&
      SUCCEEDED(CreateMemoryAsset(source.notes->xmpPacket(), nullptr, packet.out()))) {
    CallFilter(CLSID_XmpPacketReader, packet, FilterDirection::kRead, record);
  }
  return S_OK;
}

void CInddReader::storeNotes(const InddRecord& notes, IAssetAccess* document, IAssetInformation* record) {
  SetStringField(record, kFonts, notes.fonts());
  storeSide(record, notes.width(), kWidth, kHorizontalResolution);
  storeSide(record, notes.height(), kHeight, kVerticalResolution);
  storePositive(record, kPageCount, notes.pageCount(), notes.pageCount());
  // InDesign counts one layer more than it shows.
  const int32_t layers = notes.layerCount().value_or(0);
  // Four counted layers are stored as 3. An unknown count has become 0 and stores nothing.
  storePositive(record, kLayerCount, layers, layers - 1);
  // The format text takes both numbers, so a version known only in part is left out.
  if (notes.majorVersion() && notes.minorVersion()) {
    constexpr int32_t kVersionFormat = 10015;
    SetStringField(record, kSoftware,
                   CXString::formatted(plug_in::string(kVersionFormat), *notes.majorVersion(), *notes.minorVersion()));
  }
  storeLinks(notes, document, record);
  const InDesignOptions chosen = kInDesignOptions.load(options());
  // Zero stands for no text at all, whether extraction is off or the limit is zero or negative.
  const uint32_t wanted = chosen.extractText ? std::max(chosen.textLimit, 0) : 0;
  const uint32_t limit = filter::textLimit(record, {kDocumentText}, wanted);
  // Checked before notes.text() is called, so the text is not fetched when nobody wants it.
  if (limit == 0 || !filter::wants(record, kDocumentText)) return;
  if (const auto text = notes.text()) SetStringField(record, kDocumentText, text->substr(0, limit));
}

// References come from two places in the notes, packed link data and a list of file paths, and
// each is added if present. A record that does not offer IReferencedAssets gets neither.
void CInddReader::storeLinks(const InddRecord& notes, IAssetAccess* document, IAssetInformation* record) {
  const auto references = queryInterface<IReferencedAssets>(record);
  if (!references || !filter::wants(record, kRelatedSubAssets)) return;
  if (const PackView links = notes.links()) references->AddFromMetadata(newPack(links.bytes()));
  storeReferencedFiles(notes.linkedFiles(), document, record);
}

// Serves both the linked files of a document and the list that a page returns. With no paths, no
// manager or a failed creation, the record stays as it was.
void CInddReader::storeReferencedFiles(const CXString& paths, IAssetAccess* document, IAssetInformation* record) {
  const auto references = queryInterface<IReferencedAssets>(record);
  const auto manager = stores();
  CInterfacePtr<IAssetAccessCollection> files;
  if (paths.isEmpty() || !references || !manager) return;
  if (SUCCEEDED(CReferencedAssets::CreateInstance(manager, document, paths, files.out()))) references->AddAssets(files);
}

// Each value is asked for separately, so one failed call does not cost the others. Unlike
// storeSide, this stores width and height as the page gives them, without dividing by 72.
void CInddReader::storePage(IMultiPageAssetAccess* page, IAssetAccess* asset, IAssetInformation* record) {
  double width = 0;
  double height = 0;
  filter::Resolution resolution;
  int32_t colorMode = 0;
  if (SUCCEEDED(page->GetPageInfo(&width, &height, &resolution.horizontal, &resolution.vertical, &colorMode))) {
    filter::storeReal(record, kWidth, width);
    filter::storeReal(record, kHeight, height);
    filter::storeReal(record, kHorizontalResolution, resolution.horizontal);
    filter::storeReal(record, kVerticalResolution, resolution.vertical);
    filter::storeEntry(record, kColorMode, colorMode);
  }
  CXString text;
  if (filter::wants(record, kDocumentText) && SUCCEEDED(page->GetText(&text))) {
    SetStringField(record, kDocumentText, text);
  }
  // The same string is reused for each question and is read only after a call that succeeded, so
  // an earlier answer can't end up in a wrong field.
  if (filter::wants(record, kFonts) && SUCCEEDED(page->GetFonts(&text))) SetStringField(record, kFonts, text);
  if (filter::wants(record, kRelatedSubAssets) && SUCCEEDED(page->GetReferencedFiles(&text))) {
    storeReferencedFiles(text, asset, record);
  }
}

// The kind matters mainly for pages, which receive it along with the size. A document has a
// picture only for kind 0 and ignores the size; null tells the callers to try another kind.
CInterfacePtr<IPixmap> CInddReader::preview(const Source& source, int32_t kind, int32_t size) const {
  const ErrorSilencer silence;
  if (source.page) {
    CInterfacePtr<IPixmap> picture;
    return SUCCEEDED(source.page->GetPreview(kind, size, picture.out())) ? picture : nullptr;
  }
  if (kind != 0 || !source.notes) return nullptr;
  return newInDesignPixmap(source.notes, kInDesignOptions.load(options()).preview == InDesignOptions::kSnapshot);
}

void CInddReader::storeThumbnail(const Source& source, IAssetInformation* record) {
  if (!filter::wants(record, kThumbnail)) return;
  int32_t wanted = 0;
  option_values::read(options(), option_id::kThumbnailSource, &wanted);
  const auto size = static_cast<int32_t>(filter::thumbnailSize(options()));
  CInterfacePtr<IPixmap> picture = preview(source, wanted, size);
  // The chosen kind has been tried already and is skipped here. With 1 chosen, the order is 1 and
  // then 0. A document therefore still gets its thumbnail, since preview returns null for its kind
  // 1.
  for (const int32_t kind : {0, 1}) {
    if (!picture && kind != wanted) picture = preview(source, kind, size);
  }
  if (picture) record->setPixmap(kThumbnail, picture);
}

// The requested width and height are not used; a page is asked for its preview with size 0.
HRESULT CInddReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                    void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  if (!isOfFormat(asset, format)) return E_FAIL;
  Source source{.page = filter::sourceAs<IMultiPageAssetAccess>(asset)};
  if (!source.page) {
    auto notes = InddRecord::read(stores(), asset, true);
    if (notes) source.notes = std::make_shared<const InddRecord>(std::move(*notes));
  }
  CInterfacePtr<IPixmap> picture = preview(source, 0, 0);
  // This second attempt can help only a page, because a document has nothing for kind 1.
  if (!picture) picture = preview(source, 1, 0);
  return filter::handOutObject(picture, object);
}

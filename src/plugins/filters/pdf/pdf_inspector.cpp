#include "plugins/filters/pdf/pdf_inspector.h"

#include "base/error/error_state.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/assets/pdf_image_asset.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/pdf/pages/page_drawing.h"
#include "plugins/filters/pdf/pages/pdf_pixmap.h"
#include "plugins/filters/pdf/pdf_fields.h"
#include "plugins/filters/pdf/record_fields.h"
#include "plugins/filters/pdf/setup_dialog.h"
#include "plugins/sdk/filter/early_result.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/module/setup_dialog.h"

namespace {

using namespace record_field_uid;
using namespace pdf_field_uid;
using enum BaseType;

enum class PdfError : int32_t { kNoDrawingProgram = 2000 };

enum Format : int32_t { kDocument, kIllustrator, kImage };

constexpr tFormatInfoRec kFormats[] = {{"pdf", 200, "PDF ", "CARO"}, {"ai", 201, "PDF ", "ART5"}, {"", 202}};
constexpr int32_t kDefaultPicture = 2008;

constexpr auto kFields = joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({
                                                                {kDocumentText, kString, 10011},
                                                                {kFonts, kString, 10068},
                                                                {kSoftware, kString, 10070},
                                                                {kBaseURI, kString, 10063},
                                                                {kAuthor, kString, 10069},
                                                                {movie_field_uid::kProducer, kString, 10071},
                                                                {kPageCount, kInteger, 10067},
                                                                {kKeywords, kString, 10080},
                                                                {kTitle, kString, 10082},
                                                                {kSubject, kString, 10083},
                                                                {kCategories, kString, 10081},
                                                                {kEncrypted, kBool, 10084},
                                                                {kVersion, kReal, 10078},
                                                                {kJavaScript, kReal, 10077},
                                                                {kJobTicketVersion, kReal, 10073},
                                                                {kAuditComment, kString, 10075},
                                                                {kJobName, kString, 10076},
                                                                {kJobTicketManager, kString, 10074},
                                                            }));

constexpr tFieldInfoRec kCategoryFields[] = {{category_field_uid::kName, kString, 10079},
                                             {kJobTicketVersion, kReal, 10073},
                                             {kAuditComment, kString, 10075},
                                             {kJobName, kString, 10076},
                                             {kJobTicketManager, kString, 10074}};

/// A first test, for the many files that are none of ours.
bool isPdf(IAssetAccess* asset) {
  return PdfDocument::isSignature(filter::Head(asset, PdfDocument::kHeadSize).bytes());
}

CInterfacePtr<IPixmap> pixmapOf(IPDFImageAssetAccess* image) {
  CInterfacePtr<IPixmap> pixmap;
  return SUCCEEDED(image->GetPixmap(pixmap.out())) ? pixmap : nullptr;
}

}  // namespace

CPdfInspector::CPdfInspector() : ComDerived(kFields, kFormats, kCategoryFields) {}

HRESULT CPdfInspector::HasFormatSetup(int32_t format) { return format == kDocument && ProductHasUI() ? S_OK : S_FALSE; }

HRESULT CPdfInspector::FormatSetup(int32_t format, bool* optionsChanged) {
  if (format != kDocument) return E_NOTIMPL;
  return editOptions<CPDFSetupDlg>(kPdfOptions, options(), optionsChanged);
}

HRESULT CPdfInspector::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CPdfInspector::GetFieldString(CXString* text) {
  *text = u"$Keywords";
  return S_OK;
}

std::shared_ptr<PdfDocument> CPdfInspector::OpenPDFDocument(IAssetAccess* asset, int32_t format,
                                                            IAssetInformation* record) {
  if (!isPdf(asset)) return nullptr;
  const ErrorSilencer silence;
  std::shared_ptr<PdfDocument> document;
  if (auto early = filter::takeReadAhead<std::shared_ptr<PdfDocument>>(record, asset)) document = *std::move(early);
  if (!document) {
    const std::scoped_lock guard(lock_);
    if (refused_ && isSameObject(refusedAsset_, asset)) {
      document = std::exchange(refused_, nullptr);
      refusedAsset_ = nullptr;
    }
  }
  if (!document) document = PdfDocument::open(filter::openData(asset));
  if (!document) return nullptr;
  const std::scoped_lock guard(lock_);
  if (document->isIllustrator() == (format == kIllustrator)) {
    takenAsset_ = asset;
    return document;
  }
  // Nobody asks for it any more, and its file would stay open.
  if (takenAsset_ == asset) return nullptr;
  refusedAsset_ = CInterfacePtr<IAssetAccess>(asset);
  refused_ = std::move(document);
  return nullptr;
}

HRESULT CPdfInspector::NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) {
  if (format != kDocument || !filter::hasExtension(asset, {"pdf", "ai"})) return S_FALSE;
  const auto stream = isPdf(asset) ? filter::openData(asset) : nullptr;
  if (!stream) return S_FALSE;
  const CPdfOptions chosen = kPdfOptions.load(options());
  const PdfRecordNeeds needs{
      .options = chosen, .thumbnailSide = filter::thumbnailSize(options()), .textLimit = chosen.wantedText()};
  return filter::newReadAhead(asset,
                              [stream, needs, file = PdfFile(asset)]() -> std::optional<std::shared_ptr<PdfDocument>> {
                                auto document = PdfDocument::open(stream);
                                if (!document) return std::nullopt;
                                document->prepare(file.path, needs);
                                return document;
                              })
      .handOut(work);
}

HRESULT CPdfInspector::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (format == kImage) {
    const auto image = filter::sourceAs<IPDFImageAssetAccess>(asset);
    if (!image) return E_FAIL;
    SetFileFormatField(record, format);
    storeImage(image, record);
    return S_OK;
  }
  const auto document = OpenPDFDocument(asset, format, record);
  if (!document) return E_FAIL;
  SetFileFormatField(record, format);
  const CPdfOptions chosen = kPdfOptions.load(options());
  const bool takesText = filter::wants(record, kDocumentText);
  const PdfRecordNeeds needs{
      .options = chosen,
      .thumbnailSide = filter::thumbnailSize(options()),
      .thumbnail = filter::wants(record, kThumbnail),
      .textLimit = takesText ? filter::textLimit(record, {kDocumentText}, chosen.wantedText()) : 0};
  const bool drawsPage = needs.thumbnail && needs.options.drawThumbnails;
  document->prepare(drawsPage ? PdfFile(asset).path : CXString(), needs);
  StorePDFFields(*document, needs.options, record);
  if (document->reader().isWhole() && !document->reader().isEncrypted()) filter::noteReadableFile(record);
  if (needs.thumbnail && !MakePDFThumbnail(asset, *document, record) && drawsPage && !canDrawPages()) {
    remarkOnce(PdfError::kNoDrawingProgram);
  }
  SetStringField(record, kDocumentText, document->text());
  if (const auto packet = document->reader().GetDocumentMetadata()) {
    CInterfacePtr<IAssetAccess> memory;
    if (SUCCEEDED(CreateMemoryAsset(*packet, nullptr, memory.out()))) callXmpReader(memory, record);
  }
  // Another program may read the text of a scan later on, and write it into the file.
  bool hasText = false;
  const bool isNew = SUCCEEDED(record->hasValue(kDocumentText, &hasText)) && !hasText;
  if (needs.textLimit > 0 && isNew && filter::wants(record, kDocumentText)) record->setString(kDocumentText, {});
  return S_OK;
}

void CPdfInspector::callXmpReader(IAssetAccess* packet, IAssetInformation* record) {
  CallFilter(CLSID_XmpPacketReader, packet, FilterDirection::kRead, record);
}

void CPdfInspector::storeImage(IPDFImageAssetAccess* image, IAssetInformation* record) {
  const ErrorSilencer silence;
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  filter::Resolution resolution;
  if (SUCCEEDED(image->GetImageInfo(&depth, &width, &height, &resolution.horizontal, &resolution.vertical))) {
    const int32_t mode = depth == 1   ? color_mode::kBlackAndWhite
                         : depth == 8 ? color_mode::kGrayscale
                                      : color_mode::kColor;
    filter::storeMeasures(record, {width, height}, resolution, mode);
  }
  if (filter::wants(record, kThumbnail)) {
    if (const auto pixmap = pixmapOf(image)) record->setPixmap(kThumbnail, pixmap);
  }
  CInterfacePtr<IDataStream> packet;
  CInterfacePtr<IAssetAccess> asset;
  if (SUCCEEDED(image->GetMetadata(packet.out())) && SUCCEEDED(CreateStreamAsset(packet, nullptr, asset.out()))) {
    callXmpReader(asset, record);
  }
}

CInterfacePtr<IPixmap> CPdfInspector::storedThumbnail(PdfDocument& document) {
  const auto ofPage = [&] { return document.reader().GetPageThumbnail(0); };
  if (!document.isIllustrator()) return ofPage();
  const auto ofIllustrator = [&] { return document.reader().GetIllustratorThumbnail(0); };
  const bool pageFirst = document.hasRealPage();
  const auto first = pageFirst ? ofPage() : ofIllustrator();
  if (first) return first;
  return pageFirst ? ofIllustrator() : ofPage();
}

bool CPdfInspector::MakePDFThumbnail(IAssetAccess* asset, PdfDocument& document, IAssetInformation* record) {
  constexpr int32_t kStoredFirst = 1;
  const ErrorSilencer silence;
  int32_t source = 0;
  option_values::read(options(), option_id::kThumbnailSource, &source);
  // A stand-in page is no picture of the document.
  const bool prefersStored = source == kStoredFirst || (document.isIllustrator() && !document.hasRealPage());
  CInterfacePtr<IPixmap> picture = prefersStored ? storedThumbnail(document) : document.drawnPage();
  if (!picture) picture = prefersStored ? document.drawnPage() : storedThumbnail(document);
  const bool showsDocument = picture != nullptr;
  if (!picture && filter::hasThumbnail(record)) return false;
  if (!picture) {
    GetTypeIconPixmap(asset, {.extension = u"pdf", .macType = u"PDF ", .macCreator = u"CARO"}, picture.out());
  }
  if (!picture) picture = filter::builtInPixmap(kDefaultPicture);
  if (picture) record->setPixmap(kThumbnail, picture);
  return showsDocument;
}

CInterfacePtr<IPixmap> CPdfInspector::illustratorPreview(PdfDocument& document, int32_t width, int32_t height) {
  const ErrorSilencer silence;
  const auto data = document.reader().GetIllustratorPrivateData(0);
  const auto manager = host<IFilterMgr>();
  CInterfacePtr<IAssetAccess> asset;
  CInterfacePtr<IPixmap> picture;
  if (!data || !manager || FAILED(CreateMemoryAsset(*data, nullptr, asset.out())) ||
      FAILED(manager->GetAssetObject(asset, IPixmap::kIID, width, height, picture.outVoid(), nullptr))) {
    return nullptr;
  }
  return picture;
}

CInterfacePtr<IPixmap> CPdfInspector::preview(PdfDocument& document, IAssetAccess* asset) {
  const PdfFile file = kPdfOptions.load(options()).drawPreviews ? PdfFile(asset) : PdfFile();
  return CreatePDFPixmap(document.sharedReader(), file.path, file.keeper);
}

HRESULT CPdfInspector::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width,
                                      int32_t height, void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  if (format == kImage) {
    const auto image = filter::sourceAs<IPDFImageAssetAccess>(asset);
    return image ? filter::handOutObject(pixmapOf(image), object) : E_FAIL;
  }
  const auto document = OpenPDFDocument(asset, format, nullptr);
  if (!document) return E_FAIL;
  CInterfacePtr<IPixmap> picture;
  if (document->isIllustrator()) {
    document->prepare({}, {.thumbnail = false});
    if (!document->hasRealPage()) picture = illustratorPreview(*document, width, height);
  }
  if (!picture) picture = preview(*document, asset);
  if (!picture) picture = storedThumbnail(*document);
  if (!picture && kPdfOptions.load(options()).drawPreviews && !canDrawPages()) {
    return fail(PdfError::kNoDrawingProgram);
  }
  return filter::handOutObject(picture, object);
}

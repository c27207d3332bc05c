#include "plugins/filters/pdf/pdf_document.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/filters/pdf/pages/page_drawing.h"
#include "plugins/sdk/filter/filter_helpers.h"

PdfFile::PdfFile(IAssetAccess* asset) {
  const ErrorSilencer silence;
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  // The asset deletes the copy that it has made, if it lies inside an archive.
  if (file && SUCCEEDED(file->GetPath(&path))) keeper = asset;
}

bool PdfDocument::isSignature(ByteSpan head) {
  // Scripts of web servers let a byte order mark or empty lines slip in front.
  constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
  std::string_view start = ByteReader(head).text(head.size());
  if (start.starts_with(kUtf8Mark)) start.remove_prefix(kUtf8Mark.size());
  start.remove_prefix(std::min(start.find_first_not_of(" \t\r\n"), start.size()));
  // The second is that of job tickets.
  return start.starts_with("%PDF") || start.starts_with("%JTF");
}

std::shared_ptr<PdfDocument> PdfDocument::open(IDataStream* stream) {
  const auto start = stream ? filter::readHead(stream, kHeadSize) : std::nullopt;
  if (!start || !isSignature(*start)) return nullptr;
  auto document = std::make_shared<PdfDocument>();
  if (!document->reader_->Open(stream)) return nullptr;
  document->isIllustrator_ = document->reader_->IsIllustratorPDF();
  return document;
}

bool PdfDocument::hasRealPage() const {
  constexpr int64_t kLetterWidth = 612;
  constexpr int64_t kLetterHeight = 792;
  // A page that only asks for another program is set in this one font.
  const auto isStandIn = [](const CXString& font) { return font.contains(u"Myriad-Roman"); };
  if (info_.fonts.size() > 1 || !std::ranges::all_of(info_.fonts, isStandIn)) return true;
  return !pageBox_ || pageBox_->RoundedWidth() != kLetterWidth || pageBox_->RoundedHeight() != kLetterHeight;
}

void PdfDocument::prepare(const CXString& path, const PdfRecordNeeds& needs) {
  const ErrorSilencer silence;
  const bool isFirst = !std::exchange(isPrepared_, true);
  if (isFirst) {
    info_ = reader_->GetDocumentInfo();
    pageBox_ = reader_->GetRotatedPageBox(0);
  }
  if (needs.textLimit > 0 && !std::exchange(hasReadText_, true)) {
    text_ = reader_->GetText(needs.options.groupTextBySize, needs.textLimit);
  }
  if (!isFirst || !needs.thumbnail || !needs.options.drawThumbnails || path.isEmpty()) return;
  drawnPage_ = drawPage(path, 0, PageCanvas(reader_->GetPageBox(0), needs.thumbnailSide, needs.thumbnailSide));
}

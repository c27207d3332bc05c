// Files of Illustrator carry their native document in private streams of the first page, and a small picture of it in
// the first of these.
#include "plugins/filters/pdf/document/pdf_reader.h"
#include "plugins/sdk/pixmaps/ai_thumbnail_pixmap.h"

namespace {

/// The text behind the mark; empty when that is missing.
std::string_view behind(std::string_view text, std::string_view mark) {
  const size_t found = text.find(mark);
  return found == std::string_view::npos ? std::string_view() : text.substr(found + mark.size());
}

}  // namespace

bool CPDFReader::IsIllustratorPDF() {
  const PdfDictionary page = pageDictionary(0);
  const PdfDictionary* pieces = page["PieceInfo"].dictionary();
  return pieces && pieces->contains("Illustrator");
}

PdfDictionary CPDFReader::illustratorDictionary(uint32_t index) {
  const PdfDictionary page = pageDictionary(index);
  const PdfDictionary* pieces = page["PieceInfo"].dictionary();
  return pieces ? resolveDictionary(resolveDictionary((*pieces)["Illustrator"])["Private"]) : PdfDictionary();
}

std::optional<CPDFDoc::Bytes> CPDFReader::GetIllustratorPrivateData(uint32_t index) {
  const PdfDictionary data = illustratorDictionary(index);
  const uint32_t blocks = resolve(data["NumBlock"]).count().value_or(0);
  if (blocks < 2) return std::nullopt;
  Bytes joined;
  for (uint32_t i = 2; i <= blocks; ++i) {
    auto block = ReadIndirectStream(data["AIPrivateData" + std::to_string(i)]);
    if (!block || joined.size() + block->size() > pdf_streams::kLargestStream) return std::nullopt;
    if (joined.empty()) {
      joined = *std::move(block);
    } else {
      joined.insert(joined.end(), block->begin(), block->end());
    }
  }
  return joined;
}

CInterfacePtr<IPixmap> CPDFReader::GetIllustratorThumbnail(uint32_t index) {
  const auto header = ReadIndirectStream(illustratorDictionary(index)["AIPrivateData1"]);
  if (!header) return nullptr;
  const std::string_view text(reinterpret_cast<const char*>(header->data()), header->size());
  PdfParser sizes(bytesOf(behind(text, "%AI7_Thumbnail:")));
  const auto width = sizes.readUnsigned();
  const auto height = sizes.readUnsigned();
  const auto bits = sizes.readUnsigned();
  std::string_view digits = behind(text, "%%BeginData:");
  digits.remove_prefix(std::min(digits.find_first_of("\r\n"), digits.size()));
  const size_t end = digits.find("%%EndData");
  if (!width || !height || !bits || end == std::string_view::npos) return nullptr;

  Bytes bytes;
  int high = -1;
  for (const char c : digits.substr(0, end)) {
    const int digit = pdf_syntax::hexDigit(c);
    if (digit < 0) continue;
    if (high >= 0) bytes.push_back(static_cast<uint8_t>(high << 4 | digit));
    high = high >= 0 ? -1 : digit;
  }
  return newAIThumbnailPixmap(bytes, *width, *height, *bits);
}

#include "plugins/filters/pdf/text/fonts.h"

#include "base/text/code_page.h"
#include "plugins/filters/pdf/text/japan1.h"

namespace {

using namespace pdf_text;

/// Null for another name.
const CodeTable* tableNamed(std::string_view encoding) {
  if (encoding == "MacRomanEncoding") return &macRomanTable();
  if (encoding == "MacExpertEncoding") return &macExpertTable();
  return encoding == "WinAnsiEncoding" ? &winAnsiTable() : nullptr;
}

bool isJapanese(CPDFDoc& document, const PdfDictionary& font) {
  const PdfValue descendants = document.resolve(font["DescendantFonts"]);
  if (!descendants.array() || descendants.array()->empty()) return false;
  const PdfDictionary descendant = document.resolveDictionary(descendants.array()->front());
  const PdfValue ordering = document.resolve(document.resolveDictionary(descendant["CIDSystemInfo"])["Ordering"]);
  return ordering.string() && *ordering.string() == "Japan1";
}

}  // namespace

CFontEncoding::CFontEncoding(CPDFDoc& document, const PdfDictionary& font)
    : name_(font["BaseFont"].name() ? *font["BaseFont"].name() : std::string()),
      isComposite_(font["Subtype"].isName("Type0")) {
  if (font.contains("ToUnicode") && font["ToUnicode"].reference()) {
    codeMap_ = CodeMap::kUnicodeMap;
    unicodeMapStream_ = font["ToUnicode"];
  } else {
    readEncoding(document, font);
  }
}

void CFontEncoding::readEncoding(CPDFDoc& document, const PdfDictionary& font) {
  const PdfValue encoding = document.resolve(font["Encoding"]);
  if (encoding.name()) return readNamedEncoding(document, font, *encoding.name());
  if (!encoding.dictionary() || !encoding.dictionary()->contains("Differences")) return;
  const std::string* base = (*encoding.dictionary())["BaseEncoding"].name();
  table_ = base ? tableNamed(*base) : nullptr;
  if (!table_) table_ = &pdfDocTable();
  codeMap_ = CodeMap::kTable;
  ParseDifferences(document, *encoding.dictionary());
}

void CFontEncoding::readNamedEncoding(CPDFDoc& document, const PdfDictionary& font, const std::string& encoding) {
  if (encoding == "Identity-H" || encoding == "Identity-V") {
    codeMap_ = isJapanese(document, font) ? CodeMap::kJapanese : CodeMap::kUnknown;
  } else if (const CodeTable* table = tableNamed(encoding)) {
    codeMap_ = CodeMap::kTable;
    table_ = table;
  }
}

void CFontEncoding::ParseDifferences(CPDFDoc& document, const PdfDictionary& encoding) {
  const PdfValue list = document.resolve(encoding["Differences"]);
  if (!list.array()) return;
  std::optional<uint32_t> code;
  for (const PdfValue& item : *list.array()) {
    if (item.number()) {
      code = item.count();
    } else if (item.name() && code) {
      const std::u16string_view text = glyphText(*item.name());
      if (!text.empty() && *code <= UINT8_MAX) differences_[static_cast<uint8_t>(*code)] = text;
      ++*code;
    }
  }
}

std::optional<std::u16string> CFontEncoding::ConvertText(CPDFDoc& document, std::string_view codes) {
  constexpr uint64_t kWorkPerByte = 4;  // A map takes more memory than its program.
  switch (codeMap_) {
    case CodeMap::kTable:
      return mapBytes(codes, *table_, differences_);
    case CodeMap::kUnicodeMap:
      if (!unicodeMap_) {
        const auto program = document.ReadIndirectStream(unicodeMapStream_);
        if (program && document.spendWork(kWorkPerByte * program->size()))
          unicodeMap_ = CCMapCustom::ParseToUnicodeCMap(*program);
        if (!unicodeMap_) return std::nullopt;
      }
      return unicodeMap_->map(codes, isComposite_);
    case CodeMap::kJapanese: {
      std::u16string text;
      forEachWideCode(codes, [&](uint16_t cid) { text += japan1Text(cid); });
      return text;
    }
    case CodeMap::kUnknown:
      return std::u16string();
    case CodeMap::kForeignText:
      break;
  }
  return std::u16string(text::fromForeign(codes.substr(0, codes.find('\0'))));
}

std::shared_ptr<CFontEncoding> FontRegistry::RegisterFont(const PdfValue& reference) {
  const PDFReference id = reference.reference();
  if (const auto known = fonts_.find(id); id && known != fonts_.end()) return known->second;
  constexpr uint64_t kWork = 4096;
  if (!document_.spendWork(kWork)) return nullptr;
  const PdfDictionary dictionary = document_.resolveDictionary(reference);
  std::shared_ptr<CFontEncoding> font;
  if (dictionary["BaseFont"].name()) {
    font = std::make_shared<CFontEncoding>(document_, dictionary);
    if (seenNames_.insert(font->name()).second) names_.push_back(font->name());
  }
  if (id) fonts_[id] = font;
  return font;
}

void FontRegistry::SetPage(PDFReference page) {
  constexpr uint64_t kWorkPerFont = 64;
  ofPage_.clear();
  const PdfValue resources = document_.inheritedValue(page, "Resources");
  if (!resources.dictionary()) return;
  for (const auto& [name, reference] : document_.resolveDictionary((*resources.dictionary())["Font"])) {
    if (!document_.spendWork(kWorkPerFont)) return;
    if (auto font = RegisterFont(reference)) ofPage_.emplace(name, std::move(font));
  }
}

std::shared_ptr<CFontEncoding> FontRegistry::FindFont(const std::string& resourceName) const {
  const auto found = ofPage_.find(resourceName);
  return found == ofPage_.end() ? std::make_shared<CFontEncoding>() : found->second;
}

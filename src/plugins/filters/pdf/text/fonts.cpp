#include "plugins/filters/pdf/text/fonts.h"

#include "plugins/filters/pdf/text/radicals.h"
#include "plugins/filters/pdf/text/right_to_left.h"

namespace {

/// Maps and fonts may name the single character for letters that are joined.
void partLigature(std::u16string& text) {
  constexpr std::u16string_view kLigatures[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
  constexpr char16_t kFirst = 0xFB00;
  const size_t index = text.size() == 1 ? static_cast<size_t>(text.front()) - kFirst : std::size(kLigatures);
  if (index < std::size(kLigatures)) text = kLigatures[index];
}

}  // namespace

CFontEncoding::CFontEncoding(CPDFDoc& document, const PdfDictionary& font) {
  const PdfValue descendants = document.resolve(font["DescendantFonts"]);
  if (font["Subtype"].isName("Type0") && descendants.array() && !descendants.array()->empty()) {
    const PdfDictionary descendant = document.resolveDictionary(descendants.array()->front());
    encoding_ = readCompositeEncoding(document, font, descendant);
    widths_ = GlyphWidths(document, descendant);
  } else {
    encoding_ = readByteEncoding(document, font);
    widths_ = GlyphWidths(document, font);
  }
  readUnicodeMap(document, font["ToUnicode"]);
}

void CFontEncoding::readUnicodeMap(CPDFDoc& document, const PdfValue& map) {
  constexpr uint64_t kWorkPerByte = 4;  // A map takes more memory than its program.
  constexpr std::string_view kIdentity = "1 beginbfrange <0000> <FFFF> <0000> endbfrange";
  if (document.resolve(map).name()) {
    unicodeMap_ = CCMapCustom::ParseCMap(bytesOf(kIdentity));
  } else if (const auto program = document.ReadIndirectStream(map)) {
    if (document.spendWork(kWorkPerByte * program->size())) unicodeMap_ = CCMapCustom::ParseCMap(*program);
  }
}

FontText CFontEncoding::ConvertText(std::string_view codes) const {
  FontText shown;
  while (!codes.empty()) {
    const std::string_view code = codes.substr(0, encoding_->codeLength(codes));
    codes.remove_prefix(code.size());
    std::u16string text = unicodeMap_.find(codeValue(code));
    if (text.empty()) text = encoding_->textOf(code);
    partLigature(text);
    pdf_text::replaceRadical(text);
    // Where letters are seen from left to right, those of one sign must be, too.
    if (text.size() > 1 && pdf_text::hasRightToLeft(text)) std::ranges::reverse(text);
    shown.text += text;
    shown.width += widths_[encoding_->glyphOf(code)];
    ++shown.codes;
    if (code == " ") ++shown.blanks;
  }
  return shown;
}

std::shared_ptr<const CFontEncoding> FontRegistry::FindFont(const PdfValue& font) {
  constexpr uint64_t kWork = 4096;
  const bool isInline = font.dictionary() != nullptr;
  if (const auto known = fonts_.find(font.reference()); known != fonts_.end() && !isInline) return known->second;
  auto read = std::make_shared<const CFontEncoding>(
      document_, document_.spendWork(kWork) ? document_.resolveDictionary(font) : PdfDictionary());
  if (!isInline) fonts_[font.reference()] = read;
  return read;
}

bool FontNames::isNew(const PdfValue& value) {
  return document_.spendWork(1) && (!value.reference() || visited_.insert(value.reference()).second);
}

void FontNames::addFrom(const PdfValue& resources, int32_t depth) {
  constexpr int32_t kDeepest = 10;
  if (depth > kDeepest || !isNew(resources)) return;
  const PdfDictionary all = document_.resolveDictionary(resources);
  for (const auto& [name, font] : document_.resolveDictionary(all["Font"])) {
    if (!isNew(font)) continue;
    const PdfValue base = document_.resolve(document_.resolveDictionary(font)["BaseFont"]);
    if (base.name() && seen_.insert(*base.name()).second) all_.push_back(*base.name());
  }
  for (const auto& [name, object] : document_.resolveDictionary(all["XObject"])) {
    if (!isNew(object)) continue;
    const PdfDictionary shown = document_.resolveDictionary(object);
    if (shown["Subtype"].isName("Form")) addFrom(shown["Resources"], depth + 1);
  }
}

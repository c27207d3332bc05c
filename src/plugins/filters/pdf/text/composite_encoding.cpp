#include "base/text/code_page.h"
#include "plugins/filters/pdf/text/character_collections.h"
#include "plugins/filters/pdf/text/character_map.h"
#include "plugins/filters/pdf/text/font_encoding.h"

namespace {

constexpr size_t kWideCode = 2;

/// Codes that lead to glyphs by the font's own map, or are their numbers.
class GlyphEncoding final : public FontEncoding {
 public:
  /// Answers what a glyph stands for, by its number.
  using Texts = std::u16string_view (*)(uint16_t glyph);

  /// Without texts where the font's Unicode map alone knows them.
  GlyphEncoding(std::optional<CCMapCustom> map, Texts texts) : map_(std::move(map)), texts_(texts) {}

  size_t codeLength(std::string_view codes) const override {
    const size_t length = map_ ? map_->codeLength(codes) : 0;
    return length > 0 ? length : kWideCode;
  }

  uint32_t glyphOf(std::string_view code) const override {
    if (!map_) return codeValue(code);
    const std::u16string glyph = map_->find(codeValue(code));
    return glyph.empty() ? 0 : glyph.front();
  }

  std::u16string textOf(std::string_view code) const override {
    return texts_ ? std::u16string(texts_(static_cast<uint16_t>(glyphOf(code)))) : std::u16string();
  }

 private:
  std::optional<CCMapCustom> map_;
  Texts texts_;
};

/// Codes that are text of a code page. Their glyphs stay unknown, as that takes maps that aren't in the file.
class CodePageEncoding final : public FontEncoding {
 public:
  explicit CodePageEncoding(uint32_t codePage) : codePage_(codePage) {}

  size_t codeLength(std::string_view codes) const override {
    const auto lead = static_cast<uint8_t>(codes.front());
    const bool isKana = codePage_ == kShiftJis && lead >= 0xA1 && lead <= 0xDF;
    return codePage_ == kUtf16 || (lead > 0x80 && !isKana) ? kWideCode : 1;
  }
  uint32_t glyphOf(std::string_view) const override { return 0; }
  std::u16string textOf(std::string_view code) const override {
    if (codePage_ == kUtf16) return std::u16string(1, static_cast<char16_t>(codeValue(code)));
    return text::fromCodePage(codePage_, code).value_or(u"");
  }

  static constexpr uint32_t kShiftJis = 932;
  static constexpr uint32_t kUtf16 = 1201;

 private:
  uint32_t codePage_;
};

/// Of the maps that a file may name without holding them; 0 for another one.
uint32_t codePageOf(std::string_view map) {
  constexpr std::pair<std::string_view, uint32_t> kParts[] = {{"UCS2", CodePageEncoding::kUtf16},
                                                              {"UTF16", CodePageEncoding::kUtf16},
                                                              {"RKSJ", CodePageEncoding::kShiftJis},
                                                              {"GBK", 936},
                                                              {"GB-EUC", 936},
                                                              {"B5", 950},
                                                              {"KSC", 949},
                                                              {"CNS", 0},
                                                              {"EUC-", 51932}};
  const auto* found = std::ranges::find_if(kParts, [&](const auto& each) { return map.find(each.first) != map.npos; });
  return found == std::end(kParts) ? 0 : found->second;
}

GlyphEncoding::Texts textsOf(std::string_view collection) {
  if (collection == "Japan1") return japan1Text;
  return collection == "GB1" ? gb1Text : nullptr;
}

}  // namespace

std::unique_ptr<const FontEncoding> readCompositeEncoding(CPDFDoc& document, const PdfDictionary& font,
                                                          const PdfDictionary& descendant) {
  const PdfValue encoding = document.resolve(font["Encoding"]);
  const uint32_t codePage = encoding.name() ? codePageOf(*encoding.name()) : 0;
  if (codePage != 0) return std::make_unique<CodePageEncoding>(codePage);
  const PdfValue ordering = document.resolve(document.resolveDictionary(descendant["CIDSystemInfo"])["Ordering"]);
  const auto program = encoding.dictionary() ? document.ReadIndirectStream(font["Encoding"]) : std::nullopt;
  return std::make_unique<GlyphEncoding>(program ? std::optional(CCMapCustom::ParseCMap(*program)) : std::nullopt,
                                         textsOf(ordering.string() ? *ordering.string() : ""));
}

#include <map>

#include "base/text/code_page.h"
#include "plugins/filters/pdf/text/encodings.h"
#include "plugins/filters/pdf/text/font_encoding.h"
#include "plugins/filters/pdf/text/font_program.h"
#include "plugins/filters/pdf/text/glyph_names.h"

namespace {

using namespace pdf_text;

/// Null for another name.
const CodeTable* tableNamed(const PdfValue& encoding) {
  if (encoding.isName("MacRomanEncoding")) return &macRomanTable();
  if (encoding.isName("MacExpertEncoding")) return &macExpertTable();
  return encoding.isName("WinAnsiEncoding") ? &winAnsiTable() : nullptr;
}

class ByteEncoding final : public FontEncoding {
 public:
  ByteEncoding(CPDFDoc& document, const PdfDictionary& font);

  size_t codeLength(std::string_view) const override { return 1; }
  uint32_t glyphOf(std::string_view code) const override { return static_cast<uint8_t>(code.front()); }
  std::u16string textOf(std::string_view code) const override;

 private:
  /// What the font itself says.
  void readProgram(CPDFDoc& document, const PdfDictionary& font);
  void ParseDifferences(CPDFDoc& document, const PdfValue& list);
  void nameGlyph(uint32_t code, std::string_view name);

  /// Null where the font says nothing: its bytes are text of the usual 8-bit encoding.
  const CodeTable* table_ = nullptr;
  std::map<uint8_t, std::u16string> differences_;
};

ByteEncoding::ByteEncoding(CPDFDoc& document, const PdfDictionary& font) {
  const PdfValue encoding = document.resolve(font["Encoding"]);
  const PdfDictionary details = encoding.dictionary() ? *encoding.dictionary() : PdfDictionary();
  table_ = tableNamed(encoding.name() ? encoding : document.resolve(details["BaseEncoding"]));
  if (!table_) readProgram(document, font);
  if (!details.contains("Differences")) return;
  if (!table_) table_ = &pdfDocTable();
  ParseDifferences(document, details["Differences"]);
}

void ByteEncoding::readProgram(CPDFDoc& document, const PdfDictionary& font) {
  const PdfDictionary descriptor = document.resolveDictionary(font["FontDescriptor"]);
  GlyphNames names;
  if (const auto program = document.ReadIndirectStream(descriptor["FontFile"])) {
    names = readProgramEncoding(*program);
  } else if (const auto compact = document.ReadIndirectStream(descriptor["FontFile3"])) {
    names = readCompactEncoding(*compact);
  }
  for (const auto& [code, name] : names) nameGlyph(code, name);
}

void ByteEncoding::ParseDifferences(CPDFDoc& document, const PdfValue& list) {
  const PdfValue found = document.resolve(list);
  if (!found.array()) return;
  std::optional<uint32_t> code;
  for (const PdfValue& item : *found.array()) {
    if (item.number()) {
      code = item.count();
    } else if (item.name() && code) {
      nameGlyph((*code)++, *item.name());
    }
  }
}

/// Fonts may give glyphs names of their own. Their codes mostly are those of the letters all the same.
void ByteEncoding::nameGlyph(uint32_t code, std::string_view name) {
  std::u16string text = glyphText(name);
  if (!text.empty() && code <= UINT8_MAX) differences_[static_cast<uint8_t>(code)] = std::move(text);
}

std::u16string ByteEncoding::textOf(std::string_view code) const {
  const auto byte = static_cast<uint8_t>(code.front());
  if (const auto found = differences_.find(byte); found != differences_.end()) return found->second;
  if (table_) return (*table_)[byte];
  return byte == 0 ? std::u16string() : text::fromForeign(code);
}

}  // namespace

std::unique_ptr<const FontEncoding> readByteEncoding(CPDFDoc& document, const PdfDictionary& font) {
  return std::make_unique<ByteEncoding>(document, font);
}

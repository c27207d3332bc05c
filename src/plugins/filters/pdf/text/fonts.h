// The fonts of a document, as far as they say what text their codes stand for, and how wide it is.
#pragma once

#include <unordered_set>

#include "plugins/filters/pdf/text/character_map.h"
#include "plugins/filters/pdf/text/font_encoding.h"
#include "plugins/filters/pdf/text/glyph_widths.h"

/// What a string shows.
struct FontText {
  std::u16string text;
  /// For letters of size 1 without any spacing.
  double width = 0;
  uint32_t codes = 0;
  /// The codes that the spacing of words makes wider.
  uint32_t blanks = 0;
};

class CFontEncoding {
 public:
  /// An empty dictionary makes a font that says nothing: its bytes are text of the usual 8-bit encoding.
  CFontEncoding(CPDFDoc& document, const PdfDictionary& font);

  FontText ConvertText(std::string_view codes) const;

 private:
  void readUnicodeMap(CPDFDoc& document, const PdfValue& map);

  std::unique_ptr<const FontEncoding> encoding_;
  GlyphWidths widths_;
  CCMapCustom unicodeMap_;
};

/// Reads each font once.
class FontRegistry {
 public:
  explicit FontRegistry(CPDFDoc& document) : document_(document) {}

  /// Never null.
  std::shared_ptr<const CFontEncoding> FindFont(const PdfValue& font);

 private:
  CPDFDoc& document_;
  std::map<PDFReference, std::shared_ptr<const CFontEncoding>> fonts_;
};

/// Gathers the names of all fonts that pages use, in the order in which they are met.
class FontNames {
 public:
  explicit FontNames(CPDFDoc& document) : document_(document) {}

  /// Those that a content may use, and the forms that it may show.
  void addFrom(const PdfValue& resources, int32_t depth = 0);
  const std::vector<std::string>& all() const { return all_; }

 private:
  /// False for an object that has been met before.
  bool isNew(const PdfValue& value);

  CPDFDoc& document_;
  std::set<PDFReference> visited_;
  std::unordered_set<std::string> seen_;
  std::vector<std::string> all_;
};

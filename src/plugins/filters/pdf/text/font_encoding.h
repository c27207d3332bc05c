// How the strings of a font are made up of codes, and what these mean where the font has no map to Unicode.
#pragma once

#include <memory>

#include "plugins/filters/pdf/document/pdf_doc.h"

class FontEncoding {
 public:
  virtual ~FontEncoding() = default;

  /// How many bytes the first code has; at least one. The string isn't empty.
  virtual size_t codeLength(std::string_view codes) const = 0;
  /// The number by which the font's widths know it.
  virtual uint32_t glyphOf(std::string_view code) const = 0;
  /// Empty where it is unknown.
  virtual std::u16string textOf(std::string_view code) const = 0;
};

/// Of a font whose codes have one byte.
std::unique_ptr<const FontEncoding> readByteEncoding(CPDFDoc& document, const PdfDictionary& font);
/// Of a font that is composed of another one, its descendant, in which glyphs have numbers.
std::unique_ptr<const FontEncoding> readCompositeEncoding(CPDFDoc& document, const PdfDictionary& font,
                                                          const PdfDictionary& descendant);

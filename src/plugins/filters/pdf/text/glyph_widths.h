// How far each glyph of a font leads along the line, for letters of size 1.
#pragma once

#include <vector>

#include "plugins/filters/pdf/document/pdf_doc.h"

class GlyphWidths {
 public:
  GlyphWidths() = default;
  /// Of a font whose codes have one byte, or of the descendant of a composite one.
  GlyphWidths(CPDFDoc& document, const PdfDictionary& font);

  double operator[](uint32_t glyph) const;

 private:
  struct Range {
    uint32_t first = 0;
    uint32_t last = 0;
    float width = 0;
  };

  void readList(CPDFDoc& document, const PdfDictionary& font, const PdfArray& widths);
  void readRanges(CPDFDoc& document, const PdfArray& widths);
  void takeStandard(std::string_view fontName);
  /// In thousandths.
  void add(uint32_t first, uint32_t last, double width);

  std::vector<Range> ranges_;  ///< By their first glyphs.
  double other_ = 0.5;
};

#include "plugins/filters/pdf/text/glyph_widths.h"

#include <cmath>

namespace {

constexpr double kUnit = 0.001;

/// Of the printable characters of ASCII, in thousandths.
using StandardWidths = std::array<uint16_t, 95>;

constexpr StandardWidths kHelvetica = {278,  278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278,
                                       556,  556, 556, 556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556,
                                       1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778,
                                       667,  778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556,
                                       333,  556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556,
                                       556,  556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584};
constexpr StandardWidths kHelveticaBold = {
    278, 333, 474, 556, 556, 889, 722, 238, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556,
    556, 556, 556, 556, 556, 556, 556, 333, 333, 584, 584, 584, 611, 975, 722, 722, 722, 722, 667,
    611, 778, 722, 278, 556, 722, 611, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667,
    667, 611, 333, 278, 333, 584, 556, 333, 556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556,
    278, 889, 611, 611, 611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500, 389, 280, 389, 584};
constexpr StandardWidths kTimes = {250, 333, 408, 500, 500, 833, 778, 180, 333, 333, 500, 564, 250, 333, 250, 278,
                                   500, 500, 500, 500, 500, 500, 500, 500, 500, 500, 278, 278, 564, 564, 564, 444,
                                   921, 722, 667, 667, 722, 611, 556, 722, 722, 333, 389, 722, 611, 889, 722, 722,
                                   556, 722, 667, 556, 611, 722, 722, 944, 722, 722, 611, 333, 278, 333, 469, 500,
                                   333, 444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500, 278, 778, 500, 500,
                                   500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444, 480, 200, 480, 541};
constexpr StandardWidths kTimesBold = {250, 333, 555, 500, 500, 1000, 833, 278,  333, 333, 500, 570, 250, 333, 250, 278,
                                       500, 500, 500, 500, 500, 500,  500, 500,  500, 500, 333, 333, 570, 570, 570, 500,
                                       930, 722, 667, 722, 722, 667,  611, 778,  778, 389, 500, 778, 667, 944, 722, 778,
                                       611, 778, 722, 556, 667, 722,  722, 1000, 722, 722, 667, 333, 278, 333, 581, 500,
                                       333, 500, 556, 444, 556, 444,  333, 500,  556, 278, 333, 556, 278, 833, 556, 500,
                                       556, 556, 444, 389, 333, 556,  500, 722,  500, 500, 444, 394, 220, 394, 520};
constexpr StandardWidths kTimesItalic = {250, 333, 420, 500, 500, 833, 778, 214, 333, 333, 500, 675, 250, 333, 250, 278,
                                         500, 500, 500, 500, 500, 500, 500, 500, 500, 500, 333, 333, 675, 675, 675, 500,
                                         920, 611, 611, 667, 722, 611, 611, 722, 722, 333, 444, 667, 556, 833, 667, 722,
                                         611, 722, 611, 500, 556, 722, 611, 833, 611, 556, 556, 389, 278, 389, 422, 500,
                                         333, 500, 500, 444, 500, 444, 278, 500, 500, 278, 278, 444, 278, 722, 500, 500,
                                         500, 500, 389, 389, 278, 500, 444, 667, 444, 444, 389, 400, 275, 400, 541};
constexpr StandardWidths kTimesBoldItalic = {
    250, 389, 555, 500, 500, 833, 778, 278, 333, 333, 500, 570, 250, 333, 250, 278, 500, 500, 500,
    500, 500, 500, 500, 500, 500, 500, 333, 333, 570, 570, 570, 500, 832, 667, 667, 667, 722, 667,
    667, 722, 778, 389, 500, 667, 611, 889, 722, 722, 611, 722, 667, 556, 611, 722, 667, 889, 667,
    611, 611, 333, 278, 333, 570, 500, 333, 500, 500, 444, 500, 444, 333, 500, 556, 278, 278, 500,
    278, 778, 556, 500, 500, 500, 389, 389, 278, 556, 444, 667, 500, 444, 389, 348, 220, 348, 570};

/// Null for the fonts whose letters all have one width.
const StandardWidths* standardWidths(std::string_view fontName) {
  const auto has = [&](std::string_view part) { return fontName.find(part) != std::string_view::npos; };
  const bool isBold = has("Bold");
  if (has("Courier")) return nullptr;
  if (!has("Times")) return isBold ? &kHelveticaBold : &kHelvetica;
  if (has("Italic")) return isBold ? &kTimesBoldItalic : &kTimesItalic;
  return isBold ? &kTimesBold : &kTimes;
}

}  // namespace

GlyphWidths::GlyphWidths(CPDFDoc& document, const PdfDictionary& font) {
  const PdfValue list = document.resolve(font["Widths"]);
  const PdfValue ranges = document.resolve(font["W"]);
  if (list.array()) {
    readList(document, font, *list.array());
  } else if (ranges.array() || font.contains("CIDSystemInfo")) {
    constexpr double kUsual = 1000;
    other_ = kUnit * document.resolve(font["DW"]).number().value_or(kUsual);
    if (ranges.array()) readRanges(document, *ranges.array());
  } else {
    takeStandard(font["BaseFont"].name() ? *font["BaseFont"].name() : "");
  }
  std::ranges::stable_sort(ranges_, {}, &Range::first);
}

void GlyphWidths::readList(CPDFDoc& document, const PdfDictionary& font, const PdfArray& widths) {
  double scale = 1;
  if (font["Subtype"].isName("Type3")) {
    const PdfValue matrix = document.resolve(font["FontMatrix"]);
    if (matrix.array() && !matrix.array()->empty())
      scale = std::abs(document.resolve(matrix.array()->front()).number().value_or(kUnit)) / kUnit;
  }
  uint32_t code = document.resolve(font["FirstChar"]).count().value_or(0);
  for (const PdfValue& width : widths) {
    add(code, code, scale * document.resolve(width).number().value_or(0));
    ++code;
  }
  other_ =
      kUnit * document.resolve(document.resolveDictionary(font["FontDescriptor"])["MissingWidth"]).number().value_or(0);
}

/// Either "first [width ...]" or "first last width".
void GlyphWidths::readRanges(CPDFDoc& document, const PdfArray& widths) {
  for (size_t i = 0; i + 1 < widths.size();) {
    const uint32_t first = document.resolve(widths[i]).count().value_or(0);
    const PdfValue next = document.resolve(widths[i + 1]);
    if (const PdfArray* each = next.array()) {
      for (uint32_t k = 0; k < each->size(); ++k)
        add(first + k, first + k, document.resolve((*each)[k]).number().value_or(0));
      i += 2;
    } else {
      if (i + 2 < widths.size())
        add(first, next.count().value_or(0), document.resolve(widths[i + 2]).number().value_or(0));
      i += 3;
    }
  }
}

void GlyphWidths::takeStandard(std::string_view fontName) {
  constexpr double kFixed = 0.6;
  const StandardWidths* widths = standardWidths(fontName);
  if (!widths) other_ = kFixed;
  for (uint32_t i = 0; widths && i < widths->size(); ++i) add(' ' + i, ' ' + i, (*widths)[i]);
}

void GlyphWidths::add(uint32_t first, uint32_t last, double width) {
  ranges_.push_back({first, last, static_cast<float>(kUnit * width)});
}

double GlyphWidths::operator[](uint32_t glyph) const {
  const auto next = std::ranges::upper_bound(ranges_, glyph, {}, &Range::first);
  return next != ranges_.begin() && std::prev(next)->last >= glyph ? std::prev(next)->width : other_;
}

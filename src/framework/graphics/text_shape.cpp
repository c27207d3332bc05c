/*
 * Draws a text into the shape's bounds, wrapped or cut with an ellipsis, and measures how it
 * wraps. Counting lines calls FindLineEnd once for each line and notes the widest one on the way.
 * The depth is that count times the line height. The Unicode variants replace the stored text, so
 * later measurements are of the new one.
 */
#include "framework/graphics/text_shape.h"

#include "base/text/utf8.h"

namespace {

constexpr std::u16string_view kEllipsis = u"...";
constexpr size_t kMaxMeasured = 512;
constexpr int32_t kMinWrapWidth = 5;

}  // namespace

int32_t ZT_ImgShape_Text::LineHeight() const {
  // The canvas is needed unless a fixed height was given, so callers check the port first.
  return lineHeight_ == kFontLineHeight ? GetCanvas()->GetCurrentFont().lineHeight() : lineHeight_;
}

void ZT_ImgShape_Text::Draw(int16_t justification, int16_t vertical) {
  gui::Port* port = Port();
  if (!port || text_.isEmpty()) return;
  const gui::TextFormat format{.alignment = ZT_AlignmentOf(justification), .wordBreak = true, .mnemonics = mnemonics_};
  const gui::Font& font = port->state().font;
  gui::Rect box = GetBounds();
  if (vertical == kAlign_Center) {
    // A text of height 40 in a box of 100 moves down by 30; one taller than the box starts at its
    // top, not above it.
    box.top += std::max(box.height() - font.measure(text_.view(), box.width(), format).height, 0) / 2;
  } else if (vertical == kAlign_Bottom) {
    box.top = box.bottom - font.lineHeight();
  }
  port->state().textBackground = gui::TextBackground::kTransparent;
  port->drawText(box, text_.view(), format);
}

void ZT_ImgShape_Text::Draw_Unicode(const CXString& text, int16_t justification, int16_t vertical) {
  text_ = text;
  Draw(justification, vertical);
}

CXString ZT_ImgShape_Text::GetTruncatedText() const {
  if (!GetCanvas()) return {};
  const std::u16string_view text = text_.view().substr(0, kMaxMeasured);
  const size_t fitting = GetCanvas()->GetCurrentFont().fittingLength(text, GetBounds().Width());
  // No dots when everything fits, or when fewer than three characters do: then those characters
  // stand alone. With 10 fitting, 7 are kept and the dots follow.
  if (fitting >= text.size() || fitting < kEllipsis.size()) return text.substr(0, fitting);
  std::u16string_view kept = text.substr(0, fitting - kEllipsis.size());
  // A cut inside a surrogate pair would leave half a character, so the first half goes too.
  if (!kept.empty() && ::text::isHighSurrogate(kept.back())) kept.remove_suffix(1);
  return CXString(kept) + CXString(kEllipsis);
}

void ZT_ImgShape_Text::DrawTrunc(int16_t justification, int16_t vertical) {
  gui::Port* port = Port();
  if (!port) return;
  gui::Rect box = GetBounds();
  if (vertical == kAlign_Center) box.top += (box.height() - LineHeight()) / 2 - 1;
  port->state().textBackground = gui::TextBackground::kTransparent;
  port->drawText(box, GetTruncatedText().view(),
                 {.alignment = ZT_AlignmentOf(justification),
                  .wordBreak = true,
                  .singleLine = !firstLineOnly_,
                  .mnemonics = mnemonics_});
}

void ZT_ImgShape_Text::DrawTrunc_Unicode(const CXString& text, int16_t justification, int16_t vertical) {
  text_ = text;
  DrawTrunc(justification, vertical);
}

/// Takes words from `start` until the line is full or a line break comes, and answers where the next line starts. A
/// last word that overflows stays on the line and adds one to `lines`.
size_t ZT_ImgShape_Text::FindLineEnd(const gui::Font& font, size_t start, int32_t& lines) const {
  const std::u16string_view text = text_.view();
  const size_t lineBreak = std::min(text.find(u'\r', start), text.size());
  for (size_t word = start; word < lineBreak;) {
    // Without a further space the search gives npos, which is limited before 1 is added and so
    // cannot wrap round. In "ab cd" the steps are 3 and then 5.
    const size_t next = std::min(text.find(u' ', word), lineBreak - 1) + 1;
    // The space after a word need not fit.
    if (font.width(text.substr(start, next - 1 - start)) >= GetBounds().Width()) {
      // A first word that is too wide is taken whole, since answering its own start would keep the
      // caller's loop from advancing.
      if (next < lineBreak) return word == start ? next : word;
      ++lines;
    }
    word = next;
  }
  return std::min(lineBreak + 1, text.size());
}

int32_t ZT_ImgShape_Text::GetNumberOfLines() {
  if (!Port()) return 0;
  const std::u16string_view text = text_.view();
  if (text.empty()) return 1;
  if (GetBounds().Width() < kMinWrapWidth) return 0;

  const gui::Font& font = Port()->state().font;
  // A final line break opens an empty line that the loop does not reach: "a\r" counts as 2.
  int32_t lines = text.back() == u'\r' ? 1 : 0;
  for (size_t start = 0; start < text.size(); ++lines) {
    const size_t end = FindLineEnd(font, start, lines);
    const std::u16string_view line = text.substr(start, end - start);
    // The line break is not measured, but the space at which a line was wrapped is.
    longestLine_ = std::max(longestLine_, font.width(line.substr(0, line.find(u'\r'))));
    start = end;
  }
  return lines;
}

int32_t ZT_ImgShape_Text::GetActualTextDepth() { return Port() ? LineHeight() * GetNumberOfLines() : 0; }

int32_t ZT_ImgShape_Text::GetLongestLineLength() {
  // Called for what it leaves in longestLine_.
  GetNumberOfLines();
  return longestLine_;
}

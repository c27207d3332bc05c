// A block of text that draws itself into a rectangle in a canvas's font, wrapped or cut to one
// line. Made on the stack for one drawing. Alignments are ZT_E_JUSTIFICATION and
// ZT_E_VERTICAL_ALIGNMENT values.
#pragma once

#include "framework/graphics/shapes.h"

class ZT_ImgShape_Text : public ZT_ImageableShape {
 public:
  static constexpr int16_t kFontLineHeight = -1;

  explicit ZT_ImgShape_Text(ZT_Canvas* canvas = nullptr, const ZT_Rect& bounds = {}, CXString text = {},
                            int16_t lineHeight = kFontLineHeight)
      : ZT_ImageableShape(canvas, bounds), text_(std::move(text)), lineHeight_(lineHeight) {}

  void Draw(int16_t justification, int16_t vertical);
  void Draw(std::string_view utf8, int16_t justification, int16_t vertical) {
    Draw_Unicode(utf8, justification, vertical);
  }
  void Draw_Unicode(const CXString& text, int16_t justification, int16_t vertical);
  void DrawSingleLine(int16_t justification, int16_t vertical) { Draw(justification, vertical); }

  /// On one line, ending in "..." when it does not fit.
  void DrawTrunc(int16_t justification, int16_t vertical);
  void DrawTrunc(std::string_view utf8, int16_t justification, int16_t vertical) {
    DrawTrunc_Unicode(utf8, justification, vertical);
  }
  void DrawTrunc_Unicode(const CXString& text, int16_t justification, int16_t vertical);
  /// What DrawTrunc shows.
  CXString GetTruncatedText() const;

  /// Lets DrawTrunc break the text at its line ends, so that low bounds show only the first line.
  void SetDrawFirstLineOnly(bool only = true) { firstLineOnly_ = only; }
  /// Makes an ampersand mark a mnemonic.
  void clear_DT_NOPREFIX() { mnemonics_ = true; }

  /// Of the text wrapped into the bounds; 0 without a port.
  int32_t GetNumberOfLines();
  int32_t GetActualTextDepth();
  /// The widest line of all texts counted so far.
  int32_t GetLongestLineLength();

 private:
  int32_t LineHeight() const;
  size_t FindLineEnd(const gui::Font& font, size_t start, int32_t& lines) const;

  CXString text_;
  int16_t lineHeight_;
  int32_t longestLine_ = 0;
  bool firstLineOnly_ = false;
  bool mnemonics_ = false;
};

// The style of a pane's text. Panes share one by counting references. Main thread only.
#pragma once

#include "base/text/cxstring.h"
#include "framework/core/reference_counted.h"
#include "framework/graphics/rgb_color.h"

/// Bits of a font's style.
enum ZT_E_FONT_FACE : uint8_t {
  kFace_Plain = 0,
  kFace_Bold = 1,
  kFace_Italic = 2,
  kFace_Underline = 4,
  kFace_StrikeOut = 8,
};

enum ZT_E_JUSTIFICATION : int16_t { kJustify_Left = 0, kJustify_Center = 1, kJustify_Right = 2 };
enum ZT_E_VERTICAL_ALIGNMENT : int16_t { kAlign_Top = 0, kAlign_Center = 4, kAlign_Bottom = 8 };

constexpr gui::Alignment ZT_AlignmentOf(int16_t justification) {
  if (justification == kJustify_Center) return gui::Alignment::kCenter;
  return justification == kJustify_Right ? gui::Alignment::kRight : gui::Alignment::kLeft;
}

/// The name under which preferences and resources ask for the desktop's font.
inline constexpr std::u16string_view kZT_DialogFontName = u"MS Sans Serif";

class ZT_TextTrait : public ZT_M_ReferenceCounted {
 public:
  static constexpr int16_t kDefaultFontNumber = 13;
  static constexpr int16_t kNone = -1;

  explicit ZT_TextTrait(int16_t fontNumber = kDefaultFontNumber);
  ZT_TextTrait(const CXString& fontName, int16_t size, int16_t fontNumber, uint8_t style, int16_t justification,
               int16_t transferMode, const ZT_RGBColor& color);
  ZT_TextTrait(const ZT_TextTrait& other) = default;
  /// Leaves the reference count and the resource number alone.
  ZT_TextTrait& operator=(const ZT_TextTrait& other);
  bool operator==(const ZT_TextTrait& other) const { return style_ == other.style_; }

  /// Changes nothing when the program has no such "ZTtx" resource.
  void LoadTextTrait(int16_t resourceNumber);
  int16_t GetResourceID() const { return resourceNumber_; }

  CXString GetFontName() const { return style_.fontName; }
  /// The dialog font comes in one size and style, which it sets too.
  void SetFontName(const CXString& name);
  int16_t GetFontNumber() const { return style_.fontNumber; }
  void SetFontNumber(int16_t number) { style_.fontNumber = number; }
  int16_t GetFontSize() const { return style_.size; }
  void SetFontSize(int16_t size) { style_.size = size; }
  uint8_t GetFontStyle() const { return style_.face; }
  void SetFontStyle(uint8_t face) { style_.face = face; }
  int16_t GetJustification() const { return style_.justification; }
  void SetJustification(int16_t justification) { style_.justification = justification; }
  int16_t GetTransferMode() const { return style_.transferMode; }
  void SetTransferMode(int16_t mode) { style_.transferMode = mode; }
  const ZT_RGBColor& GetColor() const { return style_.color; }
  void SetColor(const ZT_RGBColor& color) { style_.color = color; }

 private:
  struct Style {
    int16_t fontNumber = kDefaultFontNumber;
    CXString fontName = kZT_DialogFontName;
    int16_t size = 0;
    uint8_t face = kFace_Plain;
    int16_t justification = kJustify_Left;
    int16_t transferMode = 1;
    ZT_RGBColor color;

    bool operator==(const Style&) const = default;
  };

  int16_t resourceNumber_ = kNone;
  Style style_;
};

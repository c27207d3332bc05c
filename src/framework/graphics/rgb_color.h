// A colour with 16-bit components, of which the screen gets the high bytes. A plain value.
#pragma once

#include <cstdint>

#include "platform/gui/types.h"

// Holds red, green and blue as 16-bit values and converts them from and to 8-bit colours and
// packed 32-bit forms. Narrowing keeps the high byte of each component. Widening has two forms:
// the constructors shift the byte up and leave the low byte 0, while SetFromRGB repeats it in both
// halves. Equality compares all 16 bits, so one screen colour reached in both ways can compare
// unequal.
class ZT_RGBColor {
 public:
  constexpr ZT_RGBColor() = default;
  constexpr ZT_RGBColor(uint16_t red, uint16_t green, uint16_t blue) : red_(red), green_(green), blue_(blue) {}
  // 0xFF becomes 0xFF00, so a white gui::Color does not equal ZT_RGB_WHITE_COLOR, though both
  // narrow to the same bytes.
  constexpr ZT_RGBColor(gui::Color color) : ZT_RGBColor(color.red << 8, color.green << 8, color.blue << 8) {}
  /// From the packed form 0x..BBGGRR, in which colours are stored in preferences.
  constexpr explicit ZT_RGBColor(uint32_t packed)
      : ZT_RGBColor(gui::Color{byteOf(packed, 0), byteOf(packed, 1), byteOf(packed, 2)}) {}
  constexpr operator gui::Color() const { return {byteOf(red_, 1), byteOf(green_, 1), byteOf(blue_, 1)}; }

  constexpr uint16_t red() const { return red_; }
  constexpr uint16_t green() const { return green_; }
  constexpr uint16_t blue() const { return blue_; }

  constexpr void Set(uint16_t red, uint16_t green, uint16_t blue) { *this = {red, green, blue}; }
  constexpr void Set(const ZT_RGBColor& other) { *this = other; }
  // Red is the lowest byte here, the reverse of SetFromRGB: 0x0000FF gives red here and blue
  // there. The top byte is ignored, so a value from GetCOLORREF can be passed in.
  constexpr void Set(uint32_t packed) { *this = ZT_RGBColor(packed); }
  /// From 0xRRGGBB, over the full 16-bit range.
  constexpr void SetFromRGB(uint32_t rgb) { Set(widen(byteOf(rgb, 2)), widen(byteOf(rgb, 1)), widen(byteOf(rgb, 0))); }
  /// The packed form 0x02BBGGRR.
  constexpr uint32_t GetCOLORREF() const {
    // The components (0x1234, 0x5678, 0x9ABC) give 0x029A5612; their low bytes are lost.
    return kPaletteRelative | byteOf(blue_, 1) << 16 | byteOf(green_, 1) << 8 | byteOf(red_, 1);
  }

  // One component of 0xC800 or more is enough to make a colour count as not dark, so pure blue is
  // not dark.
  constexpr bool IsDarkColor() const { return red_ < kLight && green_ < kLight && blue_ < kLight; }
  /// Half way to white.
  constexpr void Lighten() { Set((red_ + UINT16_MAX) / 2, (green_ + UINT16_MAX) / 2, (blue_ + UINT16_MAX) / 2); }
  // The division drops the remainder: 0xFFFF becomes 0x7FFF.
  constexpr void Darken() { Set(red_ / 2, green_ / 2, blue_ / 2); }

  constexpr bool operator==(const ZT_RGBColor&) const = default;

 private:
  static constexpr uint32_t kPaletteRelative = 0x02000000;
  static constexpr uint16_t kLight = 0xC800;

  static constexpr uint8_t byteOf(uint32_t value, int index) { return static_cast<uint8_t>(value >> (8 * index)); }
  // Repeating the byte reaches both ends of the range: 0x00 stays 0, 0x80 becomes 0x8080 and 0xFF
  // becomes 0xFFFF.
  static constexpr uint16_t widen(uint8_t component) { return component << 8 | component; }

  uint16_t red_ = 0;
  uint16_t green_ = 0;
  uint16_t blue_ = 0;
};

inline constexpr ZT_RGBColor ZT_RGB_BLACK_COLOR(0, 0, 0);
inline constexpr ZT_RGBColor ZT_RGB_WHITE_COLOR(0xFFFF, 0xFFFF, 0xFFFF);
inline constexpr ZT_RGBColor ZT_BLACK_RGB_COLOR = ZT_RGB_BLACK_COLOR;
inline constexpr ZT_RGBColor ZT_WHITE_RGB_COLOR = ZT_RGB_WHITE_COLOR;
inline constexpr ZT_RGBColor ZT_RGB_RED_COLOR(0xFFFF, 0, 0);
inline constexpr ZT_RGBColor ZT_RGB_GREEN_COLOR(0, 0xFFFF, 0);
inline constexpr ZT_RGBColor ZT_RGB_BLUE_COLOR(0, 0, 0xFFFF);
inline constexpr ZT_RGBColor ZT_LTGRAY_BACKGROUND_RGB_COLOR(0xC000, 0xC000, 0xC000);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_1_COLOR(0xEEEE, 0xEEEE, 0xEEEE);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_2_COLOR(0xDDDD, 0xDDDD, 0xDDDD);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_3_COLOR(0xCCCC, 0xCCCC, 0xCCCC);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_4_COLOR(0xBBBB, 0xBBBB, 0xBBBB);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_5_COLOR(0xAAAA, 0xAAAA, 0xAAAA);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_6_COLOR(0x9999, 0x9999, 0x9999);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_7_COLOR(0x8888, 0x8888, 0x8888);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_8_COLOR(0x7777, 0x7777, 0x7777);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_9_COLOR(0x6666, 0x6666, 0x6666);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_10_COLOR(0x5555, 0x5555, 0x5555);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_11_COLOR(0x4444, 0x4444, 0x4444);
inline constexpr ZT_RGBColor ZT_RGB_GRAY_12_COLOR(0x2222, 0x2222, 0x2222);

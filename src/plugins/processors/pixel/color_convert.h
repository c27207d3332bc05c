// Converts rows of pixels between colour spaces, without profiles. Grey and RGB are light values and CMYK is ink; of a
// row with one bit a pixel, the first is the highest bit, and a set bit is white. Never changes, so threads may share
// one.
#pragma once

#include <optional>

#include "base/bytes/byte_order.h"
#include "plugins/processors/pixel/parameters.h"

/// Bits per pixel.
constexpr uint32_t depthOf(ColorSpace space) {
  if (space == ColorSpace::kLineArt) return 1;
  if (space == ColorSpace::kGrey) return 8;
  return space == ColorSpace::kCmyk ? 32 : 24;
}

class CColorConvert {
 public:
  /// Nothing for a pair that cannot be converted. From each space there is a way to RGB and to itself.
  static std::optional<CColorConvert> between(ColorSpace source, ColorSpace target);

  void convertRow(const uint8_t* source, uint8_t* target, size_t pixels) const { convert_(source, target, pixels); }

 private:
  using RowFunction = void (*)(const uint8_t* source, uint8_t* target, size_t pixels);

  explicit CColorConvert(RowFunction convert) : convert_(convert) {}

  RowFunction convert_;
};

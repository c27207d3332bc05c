// Helpers for the sample and unit conventions that several still formats share.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <span>

#include "platform/media/still_image.h"

namespace media {

inline constexpr double kCentimetresPerInch = 2.54;

/// Sample `index` of a row of `bits`-wide samples (at most 32), most significant bit first.
inline uint32_t packedSample(const uint8_t* row, size_t index, unsigned bits) {
  const size_t first = index * bits;
  const size_t end = first + bits;
  uint64_t window = 0;
  for (size_t byte = first / 8; byte * 8 < end; ++byte) window = window << 8 | row[byte];
  return static_cast<uint32_t>(window >> (-end & 7) & ((uint64_t{1} << bits) - 1));
}

/// Expands PackBits runs of single bytes or of pairs, as far as the data and the row reach.
inline void unpackBits(std::span<const uint8_t> packed, std::span<uint8_t> row, size_t unit = 1) {
  constexpr int kNoOperation = -128;
  size_t in = 0;
  size_t out = 0;
  while (in + unit < packed.size() && out < row.size()) {
    const int code = static_cast<int8_t>(packed[in++]);
    if (code == kNoOperation) continue;
    size_t count = std::min(static_cast<size_t>(std::abs(code) + 1) * unit, row.size() - out);
    if (code < 0) {
      for (size_t at = 0; at < count; ++at) row[out + at] = packed[in + (at & (unit - 1))];
      in += unit;
    } else {
      count = std::min(count, packed.size() - in);
      std::copy_n(&packed[in], count, &row[out]);
      in += count;
    }
    out += count;
  }
}

/// Metric resolutions are stored as whole numbers, which makes 300 ppi come back as 299.9994.
inline double fromPixelsPerMetre(double pixelsPerMetre) {
  constexpr double kMetresPerInch = kCentimetresPerInch / 100;
  const double exact = pixelsPerMetre * kMetresPerInch;
  return std::abs(exact - std::round(exact)) < kMetresPerInch ? std::round(exact) : exact;
}

/// A linear intensity from 0 to 1 as an sRGB level.
inline uint8_t linearToSrgb(double value) {
  if (!(value > 0)) return 0;
  const double encoded = value <= 0.0031308 ? 12.92 * value : 1.055 * std::pow(value, 1 / 2.4) - 0.055;
  return static_cast<uint8_t>(std::min(encoded, 1.0) * 255 + 0.5);
}

/// CIE L*a*b* under D50 as sRGB.
inline std::array<uint8_t, 3> labToSrgb(double lightness, double a, double b) {
  const auto expand = [](double t) { return t > 6.0 / 29 ? t * t * t : (t - 4.0 / 29) * 108 / 841; };
  const double middle = (lightness + 16) / 116;
  const double x = 0.9642 * expand(middle + a / 500);
  const double y = expand(middle);
  const double z = 0.8249 * expand(middle - b / 200);
  return {linearToSrgb(3.1339 * x - 1.6169 * y - 0.4906 * z), linearToSrgb(-0.9788 * x + 1.9161 * y + 0.0335 * z),
          linearToSrgb(0.0719 * x - 0.2290 * y + 1.4052 * z)};
}

using PaletteEntry = std::array<uint8_t, 3>;

/// A palette that holds only greys makes a grey picture.
inline ColorModel modelOfPalette(std::span<const PaletteEntry> palette) {
  const auto isGrey = [](const PaletteEntry& e) { return e[0] == e[1] && e[1] == e[2]; };
  const auto isExtreme = [](const PaletteEntry& e) { return e[0] == 0 || e[0] == 255; };
  if (!std::ranges::all_of(palette, isGrey)) return ColorModel::kPalette;
  return palette.size() <= 2 && std::ranges::all_of(palette, isExtreme) ? ColorModel::kBlackAndWhite
                                                                        : ColorModel::kGrey;
}

}  // namespace media

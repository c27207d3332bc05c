/*
 * Measures the brightness of a pixel map and stretches its contrast. Measuring expands rows to RGB
 * and works from a histogram of luminances. Stretching finds the tonal range, then maps the bytes
 * through a table, directly for 8-bit grey and 24-bit maps and through a 24-bit copy for the other
 * depths from 8 up.
 */
#include "base/pixels/pixel_rows.h"
#include "base/pixels/pixel_transforms.h"

namespace {

/// The lowest and highest luminance of a 24-bit map, or stored value of a grey one.
std::pair<unsigned, unsigned> tonalRange(const PixelMap& map) {
  // Starting with the limits crossed makes an empty map return low above high, which
  // stretchContrast leaves alone.
  unsigned lowest = 255;
  unsigned highest = 0;
  for (int32_t y = 0; y < map.height; ++y) {
    const uint8_t* row = map.row(y);
    for (size_t x = 0; x < size_t(map.width); ++x) {
      const unsigned tone = map.depth == 8 ? row[x] : pixels::luminance(row + x * pixels::kRgbBytes);
      lowest = std::min(lowest, tone);
      highest = std::max(highest, tone);
    }
  }
  return {lowest, highest};
}

bool stretchContrast(PixelMap& map) {
  const auto [low, high] = tonalRange(map);
  // A picture of one tone has no contrast to stretch.
  if (low >= high || (low == 0 && high == 255)) return true;
  std::array<uint8_t, 256> table{};
  for (unsigned value = 0; value < table.size(); ++value) {
    // With a range of 100 to 200, 150 becomes 50 * 255 / 100 = 127. Clamping matters in colour
    // maps, where a single channel can lie outside the range of the luminances.
    table[value] = static_cast<uint8_t>((std::clamp(value, low, high) - low) * 255 / (high - low));
  }
  for (int32_t y = 0; y < map.height; ++y) {
    for (uint8_t& byte : MutableByteSpan(map.row(y), size_t(map.width) * map.depth / 8)) byte = table[byte];
  }
  return true;
}

}  // namespace

bool upmMeasurePixelMap(const PixelMap& map, int32_t& mean, int32_t& deviation) {
  mean = 0;
  deviation = 0;
  const int64_t count = int64_t{map.width} * map.height;
  // An empty map succeeds with zeros, which also avoids dividing by a zero count.
  if (!map.pixels || count == 0) return map.pixels != nullptr;

  std::array<int64_t, 256> histogram{};
  std::vector<uint8_t> buffer;
  for (int32_t y = 0; y < map.height; ++y) {
    const uint8_t* rgb = pixels::rgbRow(map, y, buffer);
    for (int32_t x = 0; x < map.width; ++x, rgb += pixels::kRgbBytes) ++histogram[pixels::luminance(rgb)];
  }
  const auto meanDistanceFrom = [&](int32_t origin) {
    int64_t sum = 0;
    for (int32_t tone = 0; tone < std::ssize(histogram); ++tone) sum += std::abs(tone - origin) * histogram[tone];
    return static_cast<int32_t>(sum / count);
  };
  // The distance from 0 is the tone itself, so the same sum yields first the mean and then the
  // deviation from it.
  mean = meanDistanceFrom(0);
  deviation = meanDistanceFrom(mean);
  return true;
}

bool upmOptimizePixelMap(PixelMap& map) {
  if (!map.pixels) return false;
  if (map.depth < 8) return true;
  return map.depth == 24 || map.isGrey8() ? stretchContrast(map) : pixels::changeAsRgb(map, stretchContrast);
}

/*
 * Changes a pixel map's depth and colour kind. convert() fills a new map from rows widened to red,
 * green, blue, and the Quantiser spreads rounding errors when the target has fewer colours. Its
 * rows must be written from top to bottom, since each one uses errors kept from the row above.
 * Going from 24-bit colour to 8-bit grey takes a shorter way without diffusion, which
 * upmSetPixelType() runs within the map's own pixels.
 */
#include "base/pixels/pixel_rows.h"

namespace pixels {
namespace {

using Channels = std::array<int, kRgbBytes>;

/// Writes rows of red, green, blue into a map with fewer colours, spreading each pixel's error over
/// its neighbours.
class Quantiser {
 public:
  explicit Quantiser(PixelMap& target) : target_(target), above_(target.width) {}

  void writeRow(const uint8_t* rgb, uint8_t* row) {
    const size_t width = above_.size();
    for (size_t x = 0; x < width; ++x, rgb += kRgbBytes) {
      Channels color{};
      // Clamping drops error that no colour can show: 250 plus 9 becomes 255, and the other 4 are
      // not passed on.
      for (size_t c = 0; c < kRgbBytes; ++c) color[c] = std::clamp(rgb[c] + diffusedError(x, c), 0, 255);
      // The left neighbour's error is stored one step late, because diffusedError() has just read
      // the old value in that place. At the start of a row, `left_` still holds the error of the
      // last pixel above.
      above_[x > 0 ? x - 1 : width - 1] = left_;
      const Channels chosen = target_.isIndexed ? writeIndex(color, row, x) : writeWord(color, row, x);
      for (size_t c = 0; c < kRgbBytes; ++c) left_[c] = color[c] - chosen[c];
    }
  }

 private:
  int diffusedError(size_t x, size_t c) const {
    const bool isLast = x + 1 == above_.size();
    // The weights are 2 for above and left, 1 for the two upper corners. Errors of 6, 12 and 6
    // above and 9 to the left give (6 + 24 + 6 + 18) / 6 = 9. At the edges the divisor shrinks
    // with the missing neighbours.
    const int fromRowAbove = 2 * above_[x][c] + (isLast ? 0 : above_[x + 1][c]);
    if (x == 0) return fromRowAbove / 3;
    return (fromRowAbove + 2 * left_[c] + above_[x - 1][c]) / (isLast ? 5 : 6);
  }

  Channels writeIndex(const Channels& color, uint8_t* row, size_t x) const {
    // The table must have an entry for each index the depth can hold, such as 16 for 4 bits.
    const std::span table(target_.colorTable, size_t{1} << target_.depth);
    const unsigned index = nearestEntry(table, color[0], color[1], color[2]);
    setIndexAt(row, x, target_.depth, index);
    return {table[index].red, table[index].green, table[index].blue};
  }

  static Channels writeWord(const Channels& color, uint8_t* row, size_t x) {
    Channels chosen{};
    unsigned word = 0;
    for (size_t c = 0; c < kRgbBytes; ++c) {
      unsigned bits = color[c] * 31 / 255;
      // The division rounds down, so the next level is tried as well: 100 gives 3100 / 255 = 12,
      // and 13 wins only if it is nearer. A tie keeps the lower level.
      if (bits < 31 && levelOfFiveBits(bits + 1) - color[c] < color[c] - levelOfFiveBits(bits)) ++bits;
      word = word << 5 | bits;
      chosen[c] = levelOfFiveBits(bits);
    }
    // Red ends up highest and the top bit stays clear, so pure red is 0x7C00, stored as 7C 00.
    storeValue(row + 2 * x, static_cast<uint16_t>(word), ByteOrder::kBig);
    return chosen;
  }

  PixelMap& target_;
  std::vector<Channels> above_;
  Channels left_{};
};

/// The two maps may share their handle.
void reduceToGrey(const PixelMap& rgb, const PixelMap& grey) {
  for (int32_t y = 0; y < rgb.height; ++y) {
    const uint8_t* in = rgb.row(y);
    uint8_t* out = grey.row(y);
    // In a shared handle, writing byte x never overtakes reading at 3x. Grey is stored inverted,
    // so white becomes 0.
    for (int32_t x = 0; x < rgb.width; ++x, in += kRgbBytes) out[x] = inverted(luminance(in));
  }
}

bool reduceToGreyInPlace(PixelMap& map) {
  // A second description of the same pixels. `map` must keep its 24-bit layout until the last row
  // is read.
  PixelMap grey = map;
  if (!upmInitPixelMap(grey, map.width, map.height, 8, map.alignment, false, true)) return false;
  reduceToGrey(map, grey);
  return upmSetPixelMap(map, map.width, map.height, 8, map.alignment, false, true);
}

}  // namespace

bool convert(const PixelMap& map, int32_t depth, bool isColor, bool isIndexed, PixelMap& converted) {
  if (!map.pixels || !upmNewPixelMap(map.width, map.height, depth, map.alignment, isColor, isIndexed, converted)) {
    return false;
  }
  if (map.depth == 24 && converted.isGrey8()) {
    reduceToGrey(map, converted);
    return true;
  }
  Quantiser quantiser(converted);
  std::vector<uint8_t> buffer;
  for (int32_t y = 0; y < map.height; ++y) {
    const uint8_t* rgb = rgbRow(map, y, buffer);
    uint8_t* row = converted.row(y);
    if (depth == 24) {
      std::copy_n(rgb, map.width * kRgbBytes, row);
    } else if (depth == 32) {
      // Only the first three bytes of each pixel are written; the fourth stays as the new map had
      // it.
      for (size_t x = 0; x < size_t(map.width); ++x) std::copy_n(rgb + x * kRgbBytes, kRgbBytes, row + x * 4);
    } else {
      quantiser.writeRow(rgb, row);
    }
  }
  return true;
}

}  // namespace pixels

bool upmSetPixelType(PixelMap& map, int32_t depth, bool isColor, bool isIndexed) {
  if (!map.pixels) return false;
  // `isIndexed` does not count here: equal depth and colour kind leave the map unchanged.
  if (depth == map.depth && isColor == map.isColor) return true;
  if (map.depth == 24 && depth == 8 && !isColor) return pixels::reduceToGreyInPlace(map);
  OwnedPixelMap converted;
  return pixels::convert(map, depth, isColor, isIndexed, converted) && pixels::assign(map, converted);
}

/*
 * Copies runs of pixels at any depth and expands rows to red, green and blue.
 */
#include "base/pixels/pixel_rows.h"

namespace pixels {

void copyPixels(const uint8_t* source, size_t sourceX, uint8_t* target, size_t targetX, size_t count, unsigned depth) {
  size_t done = 0;
  // When both runs start on a byte, whole bytes move at once: 19 one-bit pixels move as 2 bytes,
  // leaving 3 for the loop. Depths above 8 finish here, so the loop sees only indices.
  if (count != 0 && sourceX * depth % 8 == 0 && targetX * depth % 8 == 0) {
    const size_t wholeBytes = count * depth / 8;
    std::memmove(target + targetX * depth / 8, source + sourceX * depth / 8, wholeBytes);
    done = wholeBytes * 8 / depth;
  }
  for (; done < count; ++done) setIndexAt(target, targetX + done, depth, indexAt(source, sourceX + done, depth));
}

// The result may point into `buffer`, so it holds only until the buffer is next used.
const uint8_t* rgbRow(const PixelMap& map, int32_t y, std::vector<uint8_t>& buffer) {
  const uint8_t* row = map.row(y);
  if (map.depth == 24) return row;
  const size_t width = map.width;
  buffer.resize(width * kRgbBytes);
  uint8_t* out = buffer.data();
  for (size_t x = 0; x < width; ++x) {
    if (map.isIndexed) {
      const ColorTableEntry& entry = map.colorTable[indexAt(row, x, map.depth)];
      for (const uint8_t level : {entry.red, entry.green, entry.blue}) *out++ = level;
    } else if (map.depth == 16) {
      const unsigned word = loadValue<uint16_t>(row + 2 * x, ByteOrder::kBig);
      for (const unsigned shift : {10, 5, 0}) *out++ = levelOfFiveBits(word >> shift);
    } else {
      out = std::copy_n(row + 4 * x, kRgbBytes, out);
    }
  }
  return buffer.data();
}

}  // namespace pixels

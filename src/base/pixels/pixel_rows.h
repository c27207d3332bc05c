// Single pixels and rows in the layouts of pixel_map.h.
#pragma once

#include <vector>

#include "base/pixels/pixel_map.h"

namespace pixels {

inline constexpr size_t kRgbBytes = 3;

/// Seven times the luminance.
constexpr unsigned weightedSum(unsigned red, unsigned green, unsigned blue) { return 2 * red + 4 * green + blue; }
inline constexpr unsigned kWeightTotal = weightedSum(1, 1, 1);

inline unsigned luminance(const uint8_t* rgb) { return weightedSum(rgb[0], rgb[1], rgb[2]) / kWeightTotal; }

/// Turns a grey level into a stored grey value, and back.
constexpr uint8_t inverted(unsigned value) { return static_cast<uint8_t>(255 - value); }

inline void invert(MutableByteSpan bytes) {
  for (uint8_t& byte : bytes) byte = inverted(byte);
}

/// The 8-bit value that a channel of a 16-bit pixel stands for.
constexpr uint8_t levelOfFiveBits(unsigned bits) { return static_cast<uint8_t>((bits & 31) * 255 / 31); }

/// For depths up to 8.
inline unsigned indexAt(const uint8_t* row, size_t x, unsigned depth) {
  const size_t bit = x * depth;
  return row[bit / 8] >> (8 - depth - bit % 8) & ((1U << depth) - 1);
}

inline void setIndexAt(uint8_t* row, size_t x, unsigned depth, unsigned index) {
  const size_t bit = x * depth;
  const size_t shift = 8 - depth - bit % 8;
  row[bit / 8] = static_cast<uint8_t>((row[bit / 8] & ~(((1U << depth) - 1) << shift)) | index << shift);
}

inline void exchangeRedAndBlue(MutableByteSpan rgb) {
  for (size_t at = 0; at + kRgbBytes <= rgb.size(); at += kRgbBytes) std::swap(rgb[at], rgb[at + 2]);
}

/// For any depth. The two runs may overlap when the target does not lie behind the source.
void copyPixels(const uint8_t* source, size_t sourceX, uint8_t* target, size_t targetX, size_t count, unsigned depth);

/// Row `y` as red, green, blue: the row itself at depth 24, else its expansion in `buffer`.
const uint8_t* rgbRow(const PixelMap& map, int32_t y, std::vector<uint8_t>& buffer);

/// The built-in table of 2^depth entries, for depths up to 8.
const ColorTableEntry* builtInColorTable(int32_t depth, bool isColor);

/// The first of the entries that lie nearest to the colour.
unsigned nearestEntry(std::span<const ColorTableEntry> table, int red, int green, int blue);

/// Makes `converted` a new map with the pixels in another type.
bool convert(const PixelMap& map, int32_t depth, bool isColor, bool isIndexed, PixelMap& converted);

/// Gives `map` the pixels and the description of `source`, keeping its own handle and locks.
bool assign(PixelMap& map, const PixelMap& source);

/// Lets `change` work on a 24-bit copy of the map, and converts the outcome back.
template <class Change>
bool changeAsRgb(PixelMap& map, Change change) {
  OwnedPixelMap rgb;
  return convert(map, 24, true, false, rgb) && change(rgb) &&
         upmSetPixelType(rgb, map.depth, map.isColor, map.isIndexed) && assign(map, rgb);
}

}  // namespace pixels

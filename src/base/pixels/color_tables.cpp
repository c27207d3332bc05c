/*
 * Supplies the colour tables for indexed pixels of 1, 2, 4 and 8 bits and finds the entry closest
 * to a given colour. The tables are compile-time constants with fixed addresses, and the search
 * relies on that to recognise the full grey ramp and calculate its index directly. Other tables
 * are searched entry by entry.
 */
#include <climits>

#include "base/pixels/pixel_rows.h"

namespace pixels {
namespace {

/// From white down to black.
template <unsigned kCount>
constexpr auto kGreys = [] {
  std::array<ColorTableEntry, kCount> table{};
  for (unsigned index = 0; index < kCount; ++index) {
    // With four entries the steps are 0, 85, 170 and 255, which inverted give the levels 255, 170,
    // 85 and 0.
    const uint8_t level = inverted(index * 255 / (kCount - 1));
    table[index] = {level, level, level};
  }
  return table;
}();

/// A colour cube without black; ramps of red, green, blue and grey; black.
constexpr auto kPalette = [] {
  constexpr uint8_t kCube[] = {0xFF, 0xCC, 0x99, 0x66, 0x33, 0x00};
  constexpr uint8_t kRamp[] = {0xEE, 0xDD, 0xBB, 0xAA, 0x88, 0x77, 0x55, 0x44, 0x22, 0x11};
  std::array<ColorTableEntry, 256> table{};
  size_t next = 0;
  for (const uint8_t red : kCube) {
    for (const uint8_t green : kCube) {
      for (const uint8_t blue : kCube) {
        // Leaving out black gives 215 colours. The four ramps of ten bring that to 255, so the
        // last entry is never assigned and stays zero, which is the black.
        if (red + green + blue != 0) table[next++] = {blue, green, red};
      }
    }
  }
  for (const uint8_t level : kRamp) table[next++] = {0, 0, level};
  for (const uint8_t level : kRamp) table[next++] = {0, level, 0};
  for (const uint8_t level : kRamp) table[next++] = {level, 0, 0};
  for (const uint8_t level : kRamp) table[next++] = {level, level, level};
  return table;
}();

}  // namespace

const ColorTableEntry* builtInColorTable(int32_t depth, bool isColor) {
  switch (depth) {
    case 1:
      return kGreys<2>.data();
    case 2:
      return kGreys<4>.data();
    case 4:
      return kGreys<16>.data();
    case 8:
      return isColor ? kPalette.data() : kGreys<256>.data();
    default:
      return nullptr;
  }
}

unsigned nearestEntry(std::span<const ColorTableEntry> table, int red, int green, int blue) {
  // In the full grey ramp the nearest entry is the rounded mean, which is never a tie.
  if (table.data() == kGreys<256>.data()) return inverted((red + green + blue + 1) / 3);
  const auto square = [](int value) { return value * value; };
  unsigned best = 0;
  int bestDistance = INT_MAX;
  // An exact match ends the search. Of equally distant entries the first wins, and an empty table
  // gives 0.
  for (unsigned index = 0; index < table.size() && bestDistance != 0; ++index) {
    const ColorTableEntry& entry = table[index];
    const int distance = square(red - entry.red) + square(green - entry.green) + square(blue - entry.blue);
    if (distance < bestDistance) {
      best = index;
      bestDistance = distance;
    }
  }
  return best;
}

}  // namespace pixels

/*
 * Holds a list of colours numbered from 1 and converts between colour counts and bit depths. New
 * palettes are filled with grays, falling from white for a depth or rising from black for a ramp.
 */
#include "framework/graphics/palette.h"

#include <algorithm>

#include "framework/core/exceptions.h"
#include "framework/transfer/handle_block.h"

namespace {

constexpr int16_t kIndexedDepths[] = {1, 2, 4, 8};
constexpr int32_t kBadParameter = -50;
constexpr uint8_t kReservedEntry = 1;

/// The last entry is black.
std::vector<gui::Color> grays(int32_t count, int32_t first, int32_t step) {
  std::vector<gui::Color> entries(std::max(count, 0));
  // Stops before the last entry, which keeps its initial black. Sixteen entries from 255 in steps
  // of -15 run 255, 240 and so on to 45, then 0.
  for (int32_t i = 0; i + 1 < count; ++i) {
    const auto level = static_cast<uint8_t>(first + step * i);
    entries[i] = {level, level, level};
  }
  return entries;
}

int32_t entriesOfNewPalette(int16_t depth) {
  if (depth == 1 || depth == 2) return 2;
  return depth == 4 || depth == 8 ? 1 << depth : 0;
}

}  // namespace

ZT_Palette::ZT_Palette(int16_t depth) : entries_(grays(entriesOfNewPalette(depth), UINT8_MAX, -15)) {}
// A ramp of 4 has steps of 255 / 3 = 85. The inner maximum avoids dividing by zero for a ramp of
// one entry.
ZT_Palette::ZT_Palette(GrayRamp ramp) : entries_(grays(ramp.entries, 0, UINT8_MAX / std::max(ramp.entries - 1, 1))) {}

ZT_RGBColor ZT_Palette::GetEntry(int32_t index) const {
  ZT_RGBColor color;
  // A number outside the palette gives a default colour, where SetEntry ignores it.
  if (index < 1 || index > GetNumberEntries()) return color;
  const gui::Color entry = entries_[index - 1];
  color.SetFromRGB(entry.red << 16 | entry.green << 8 | entry.blue);
  return color;
}

void ZT_Palette::SetEntry(int32_t index, const ZT_RGBColor& color) {
  if (index >= 1 && index <= GetNumberEntries()) entries_[index - 1] = color;
}

int32_t ZT_Palette::FindNearest(gui::Color color) const {
  if (entries_.empty()) return 0;
  const auto distance = [&](gui::Color entry) {
    return std::abs(entry.red - color.red) + std::abs(entry.green - color.green) + std::abs(entry.blue - color.blue);
  };
  // Distance is the sum of the three channel differences. Among equals the first entry wins, and 1
  // is added because 0 means an empty palette.
  return static_cast<int32_t>(std::ranges::min_element(entries_, {}, distance) - entries_.begin()) + 1;
}

std::unique_ptr<ZT_HandleBlock> ZT_Palette::CopyEntries() const {
  std::vector<uint8_t> bytes;
  for (const gui::Color entry : entries_)
    bytes.insert(bytes.end(), {entry.red, entry.green, entry.blue, kReservedEntry});
  auto block = std::make_unique<ZT_HandleBlock>(std::span<const uint8_t>(bytes));
  // Checked before locking, so the caller gets a valid block that is already locked.
  if (!block->IsValid()) throw ZT_MemoryException();
  block->Lock();
  return block;
}

int32_t ZT_Palette::EntriesForDepth(int16_t depth) {
  if (std::ranges::count(kIndexedDepths, depth) == 0) ThrowIfPlfrmError_func(kBadParameter);
  return 1 << depth;
}

int16_t ZT_Palette::DepthForColors(int32_t colors) {
  for (const int16_t depth : kIndexedDepths) {
    // Picks the smallest depth that suffices: 5 colours need 4 bits, 256 need 8, and 257 fall
    // through to 0.
    if (colors <= 1 << depth) return depth;
  }
  return 0;
}

/*
 * Turns a full-colour image into pixels of a chosen depth. The constructor makes the image and, at
 * up to 8 bits, loads a palette for it. GetPixel and GetBits then translate colours on the way
 * out, so the image itself is never reduced to the depth.
 */
#include "framework/graphics/bitmap.h"

#include <algorithm>

#include "framework/graphics/numbered_resource.h"

namespace {

constexpr int16_t kDepths[] = {1, 4, 8, 16, 24, 32};
constexpr int16_t kMaxIndexedDepth = 8;
constexpr int16_t kHighColorDepth = 16;
constexpr int16_t kAlternateTables = 10;

/// Pixels narrower than a byte start at its high end; wider ones are little-endian.
void putPixel(uint8_t* row, int32_t column, int16_t depth, uint32_t value) {
  const int32_t bit = column * depth;
  if (depth < 8) {
    // Combines with OR, so the row must start out zeroed. At depth 4, column 0 is shifted by 4
    // into the high half of the byte, and column 1 by 8 - 4 - 4 = 0 into the low half.
    row[bit / 8] |= value << (8 - depth - bit % 8);
    return;
  }
  for (int byte = 0; byte < depth / 8; ++byte) row[bit / 8 + byte] = static_cast<uint8_t>(value >> (8 * byte));
}

}  // namespace

ZT_Bitmap::ZT_Bitmap(int16_t depth, const ZT_Size& size, bool alternateColors) : depth_(depth) {
  // Leaves the image null and the palette unset, though depth_ keeps the number it was given.
  if (std::ranges::count(kDepths, depth) == 0) return;
  image_ = gui::Image(size, gui::kBlack);
  if (depth > kMaxIndexedDepth) return;
  palette_.emplace(depth);
  LoadColorTable(alternateColors ? depth + kAlternateTables : depth);
}

void ZT_Bitmap::LoadColorTable(int16_t resourceNumber) {
  const std::vector<uint8_t> bytes = graphics::loadResource("CLUT", resourceNumber);
  ByteReader reader(bytes);
  // The count must be read before the byte order is switched below for the colours.
  const int16_t count = reader.i16();
  // Each component has its high byte first.
  reader.setOrder(ByteOrder::kBig);
  for (int32_t index = 1; index <= count; ++index) {
    const ZT_RGBColor color = graphics::readColor(reader);
    // When the resource ends early, the entries left over keep what the palette gave them.
    if (reader.ok()) palette_->SetEntry(index, color);
  }
}

ZT_RGBColor ZT_Bitmap::GetPixel(int32_t h, int32_t v) const {
  const gui::Color color = image_.pixel({h, v});
  // With a palette, answers with the entry nearest to the stored colour, which may differ from the
  // colour that was set.
  return palette_ ? palette_->GetEntry(palette_->FindNearest(color)) : ZT_RGBColor(color);
}

// Rounds a row up to whole 32-bit units: 5 pixels of 8 bits are 40 bits, (40 + 31) / 32 = 2 units,
// so 8 bytes.
int32_t ZT_Bitmap::GetRowBytes() const { return (depth_ * Width() + 31) / 32 * 4; }

uint32_t ZT_Bitmap::PixelValue(gui::Color color) const {
  // Palette entries count from 1, pixel values from 0.
  if (palette_) return palette_->FindNearest(color) - 1;
  // Keeps the top five bits of each component, red highest: (255, 128, 0) gives 31 << 10 | 16 << 5
  // = 32256.
  if (depth_ == kHighColorDepth) return (color.red >> 3) << 10 | (color.green >> 3) << 5 | color.blue >> 3;
  return color.red << 16 | color.green << 8 | color.blue;
}

std::vector<uint8_t> ZT_Bitmap::GetBits() const {
  const size_t rowBytes = GetRowBytes();
  const gui::Size size = image_.size();
  std::vector<uint8_t> bits(rowBytes * size.height);
  if (bits.empty()) return bits;
  const uint8_t* bgrx = image_.pixels().data();
  // The source runs from the top row down, so filling the output from its last row backwards puts
  // the bottom row first.
  for (int32_t v = size.height - 1; v >= 0; --v) {
    for (int32_t h = 0; h < size.width; ++h, bgrx += 4) {
      putPixel(&bits[v * rowBytes], h, depth_, PixelValue({bgrx[2], bgrx[1], bgrx[0]}));
    }
  }
  return bits;
}

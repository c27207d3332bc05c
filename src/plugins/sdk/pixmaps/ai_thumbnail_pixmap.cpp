/*
 * Checks and expands a thumbnail once, then serves its rows as 24-bit colors. newAIThumbnailPixmap
 * tests size, depth and mark, DecodeAIThumbnailRLE yields exactly one index per pixel, and copyRow
 * looks each index up in the palette.
 */
#include "plugins/sdk/pixmaps/ai_thumbnail_pixmap.h"

namespace {

constexpr size_t kPaletteBytes = 768;
constexpr std::string_view kMark = "RLE";

/// Fills at most `count` bytes.
std::vector<uint8_t> DecodeAIThumbnailRLE(ByteSpan source, size_t count) {
  constexpr uint8_t kEscape = 0xFD;
  std::vector<uint8_t> result;
  result.reserve(count);
  for (size_t i = 0; i < source.size() && result.size() < count;) {
    const size_t left = source.size() - i;
    // An escape as the very last byte has nothing to introduce and counts as an ordinary index.
    if (source[i] != kEscape || left == 1) {
      result.push_back(source[i++]);
    } else if (source[i + 1] == kEscape) {
      result.push_back(kEscape);
      i += 2;
    } else if (left == 2) {
      break;
    } else {
      // FD 05 07 gives five times index 7, cut short if fewer pixels are left.
      result.insert(result.end(), std::min<size_t>(source[i + 1], count - result.size()), source[i + 2]);
      i += 3;
    }
  }
  result.resize(count);
  return result;
}

}  // namespace

CAIThumbnailPixmap::CAIThumbnailPixmap(ByteSpan palette, std::vector<uint8_t> indices, uint32_t width, uint32_t height)
    : palette_(palette.begin(), palette.end()), indices_(std::move(indices)) {
  setShape({24, width, height});
}

bool CAIThumbnailPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  const uint8_t* row = indices_.data() + size_t{y} * shape().width + left;
  // The palette's 768 bytes are 256 colors of three, so an index of one byte cannot run past it.
  for (uint32_t i = 0; i < count; ++i) target = std::copy_n(palette_.begin() + 3 * row[i], 3, target);
  return true;
}

CInterfacePtr<IPixmap> newAIThumbnailPixmap(ByteSpan data, uint64_t width, uint64_t height, uint64_t bitsPerPixel) {
  constexpr uint64_t kLargestSide = 8192;
  // The length is tested before the mark is compared, because subspan needs those bytes to exist.
  // The limit on the sides keeps the expansion within 64 MiB.
  if (bitsPerPixel != 8 || width == 0 || height == 0 || width > kLargestSide || height > kLargestSide ||
      data.size() <= kPaletteBytes + kMark.size() ||
      !std::ranges::equal(data.subspan(kPaletteBytes, kMark.size()), kMark)) {
    return nullptr;
  }
  return makeObject<CAIThumbnailPixmap>(
      data.first(kPaletteBytes), DecodeAIThumbnailRLE(data.subspan(kPaletteBytes + kMark.size()), width * height),
      static_cast<uint32_t>(width), static_cast<uint32_t>(height));
}

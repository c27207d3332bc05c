/*
 * Mirrors, turns and crops pixel maps of 1 to 32 bits per pixel without changing any pixel's
 * value. Mirroring and cropping work within the map's own pixels, and a half turn is done as two
 * mirrorings. Quarter turns need a second map, which takes the place of the old one at the end.
 * Pixels are moved by copyPixel(), for which withDepth() turns the depth into a constant, or as
 * whole rows.
 */
#include "base/pixels/pixel_rows.h"
#include "base/pixels/pixel_transforms.h"

namespace {

/// Calls `work` with the depth as a compile-time constant, so that moving a pixel is one instruction.
template <class Work>
void withDepth(int32_t depth, Work work) {
  // Compares the depth with each listed constant and runs `work` for the one that matches. With an
  // unlisted depth nothing happens.
  const auto tryEach = [&]<unsigned... kDepths>() {
    ((unsigned(depth) == kDepths ? work(std::integral_constant<unsigned, kDepths>()) : void()), ...);
  };
  tryEach.template operator()<1, 2, 4, 8, 16, 24, 32>();
}

template <unsigned kDepth>
void copyPixel(const uint8_t* source, size_t sourceX, uint8_t* target, size_t targetX) {
  // Pixels below 8 bits share a byte with their neighbours, so they are set one by one through
  // their index.
  if constexpr (kDepth < 8) {
    pixels::setIndexAt(target, targetX, kDepth, pixels::indexAt(source, sourceX, kDepth));
  } else {
    std::memcpy(target + targetX * (kDepth / 8), source + sourceX * (kDepth / 8), kDepth / 8);
  }
}

void mirrorRows(const PixelMap& map) {
  std::vector<uint8_t> original(map.rowBytes);
  withDepth(map.depth, [&](auto depth) {
    for (int32_t y = 0; y < map.height; ++y) {
      uint8_t* row = map.row(y);
      // Without the copy, writing the left half would destroy the pixels that the right half still
      // needs.
      std::copy_n(row, map.rowBytes, original.data());
      for (int32_t x = 0; x < map.width; ++x) copyPixel<depth()>(original.data(), map.width - 1 - x, row, x);
    }
  });
}

/// Works in strips, so that the columns being written stay in the cache.
void turnInto(const PixelMap& source, const PixelMap& target, bool clockwise) {
  constexpr int32_t kStripWidth = 32;
  withDepth(source.depth, [&](auto depth) {
    for (int32_t left = 0, right = 0; left < source.width; left = right) {
      // A width of 100 gives strips of 32, 32, 32 and 4. Each source row then writes to at most 32
      // target rows before the next one follows.
      right = left + std::min(kStripWidth, source.width - left);
      for (int32_t y = 0; y < source.height; ++y) {
        const uint8_t* row = source.row(y);
        // In a source 4 wide and 3 high, the top left pixel goes to column 2 of row 0 clockwise,
        // and to column 0 of row 3 the other way.
        const int32_t targetX = clockwise ? source.height - 1 - y : y;
        for (int32_t x = left; x < right; ++x) {
          copyPixel<depth()>(row, x, target.row(clockwise ? x : source.width - 1 - x), targetX);
        }
      }
    }
  });
}

}  // namespace

bool upmFlipPixelMap(PixelMap& map, bool horizontal, bool vertical) {
  if (!map.pixels) return true;
  if (horizontal) mirrorRows(map);
  // Swaps whole rows, padding included. Of five rows, 0 trades with 4 and 1 with 3, and the middle
  // one stays.
  for (int32_t y = 0; vertical && y < map.height / 2; ++y) {
    std::swap_ranges(map.row(y), map.row(y + 1), map.row(map.height - 1 - y));
  }
  return true;
}

bool upmRotatePixelMap(PixelMap& map, int32_t quarterTurns) {
  // Also brings negative turns into range: -1 becomes 3, a single turn anticlockwise.
  const int32_t turns = quarterTurns & 3;
  if (turns == 0 || map.width == 0 || map.height == 0) return true;
  if (turns == 2) return upmFlipPixelMap(map, true, true);
  OwnedPixelMap turned;
  if (!map.pixels ||
      !upmNewPixelMap(map.height, map.width, map.depth, map.alignment, map.isColor, map.isIndexed, turned)) {
    return false;
  }
  turnInto(map, turned, turns == 1);
  if (map.width == map.height) return pixels::assign(map, turned);
  // The sides have changed places, so the whole description is exchanged, and `turned` is left
  // owning the old pixels.
  std::swap<PixelMap>(map, turned);
  return true;
}

bool upmCropPixelMap(PixelMap& map, uint32_t left, uint32_t top, uint32_t width, uint32_t height) {
  if (!map.pixels) return false;
  const auto fullWidth = static_cast<uint32_t>(map.width);
  const auto fullHeight = static_cast<uint32_t>(map.height);
  if (left == 0 && top == 0 && width == fullWidth && height == fullHeight) return true;
  // The offsets must lie inside the map, or the unsigned subtractions below would wrap. A size
  // that reaches too far is cut instead: 50 columns from 90 in a width of 100 become 10.
  if (map.depth == 4 || left >= fullWidth || top >= fullHeight) return false;

  // Describes the cropped layout over the same pixels, while `map` still finds the old rows.
  PixelMap part = map;
  if (!upmInitPixelMap(part, static_cast<int32_t>(std::min(width, fullWidth - left)),
                       static_cast<int32_t>(std::min(height, fullHeight - top)), map.depth, RowAlignment::kLong,
                       map.isColor, map.isIndexed)) {
    return false;
  }
  // Rows that are no longer than the old ones can be moved forward without overwriting any.
  if (part.rowBytes > map.rowBytes && !upmSetAlignment(map, RowAlignment::kLong)) return false;
  // The rows must go from top to bottom, as a later row's new place may cover an earlier row's old
  // one.
  for (int32_t y = 0; y < part.height; ++y) {
    pixels::copyPixels(map.row(static_cast<int32_t>(top) + y), left, part.row(y), 0, part.width, map.depth);
  }
  return upmSetPixelMap(map, part.width, part.height, map.depth, RowAlignment::kLong, map.isColor, map.isIndexed);
}

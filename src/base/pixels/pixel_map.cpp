/*
 * Creates, describes, realigns and locks pixel maps in memory. Formats are checked and row sizes
 * worked out by upmInitPixelMap, which the creating and reshaping functions run first. adoptFormat
 * then resizes the handle before it replaces the caller's descriptor, so a refused resize leaves
 * that descriptor unchanged. The handle and its lock count stay with the map while the rest of the
 * description changes.
 */
#include "base/pixels/pixel_map.h"

#include "base/pixels/pixel_rows.h"

namespace {

bool isPixelType(int32_t depth, bool isColor, bool isIndexed) {
  constexpr int32_t kDepths[] = {1, 2, 4, 8, 16, 24, 32};
  // Colour needs at least 8 bits and a forced index at most 8, so only depth 8 can be both.
  return std::ranges::count(kDepths, depth) != 0 && !(isColor && depth < 8) && !(isIndexed && depth > 8);
}

/// Makes `map` describe its handle as `format` does, after fitting the handle's size to that.
bool adoptFormat(PixelMap& map, PixelMap format) {
  if (!map.pixels || !ommResizeHdl(map.pixels, static_cast<int64_t>(format.byteCount()))) return false;
  format.pixels = map.pixels;
  format.lockCount = map.lockCount;
  map = format;
  return true;
}

}  // namespace

bool upmInitPixelMap(PixelMap& map, int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor,
                     bool isIndexed) {
  if (alignment < RowAlignment::kByte || alignment > RowAlignment::kLong) return false;
  if (!isPixelType(depth, isColor, isIndexed) || width < 0 || height < 0) return false;
  const int64_t unitBytes = int64_t{1} << static_cast<int>(alignment);
  // Rounds the row's bits up to whole units: 100 pixels of depth 1 at kWord give (100 + 15) / 16 *
  // 2 = 14 bytes. The 64-bit arithmetic keeps large widths from wrapping before the limit check.
  const int64_t rowBytes = (int64_t{width} * depth + 8 * unitBytes - 1) / (8 * unitBytes) * unitBytes;
  if (rowBytes > INT32_MAX || rowBytes * height > INT32_MAX) return false;
  // Keeps the handle but resets lockCount to 0, which is why adoptFormat restores the count.
  // Depths up to 8 become indexed whatever the caller passed.
  map = {.width = width,
         .height = height,
         .depth = depth,
         .alignment = alignment,
         .rowBytes = static_cast<int32_t>(rowBytes),
         .isColor = isColor,
         .isIndexed = depth <= 8,
         .pixels = map.pixels,
         .colorTable = pixels::builtInColorTable(depth, isColor)};
  return true;
}

bool upmNewPixelMap(int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor, bool isIndexed,
                    PixelMap& map) {
  map.pixels = nullptr;
  return upmInitPixelMap(map, width, height, depth, alignment, isColor, isIndexed) &&
         ommNewHdl(static_cast<int32_t>(map.byteCount()), &map.pixels);
}

bool upmSetPixelMap(PixelMap& map, int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor,
                    bool isIndexed) {
  // The scratch descriptor keeps `map` untouched when the format is refused.
  PixelMap format;
  return upmInitPixelMap(format, width, height, depth, alignment, isColor, isIndexed) && adoptFormat(map, format);
}

bool upmDisposePixelMap(PixelMap& map) {
  ommDisposeHdl(std::exchange(map.pixels, nullptr));
  return true;
}

bool upmCopyPixelMap(const PixelMap& map, PixelMap& copy) {
  copy = map;
  copy.pixels = nullptr;
  // Locks belong to the original's handle, so the copy starts unlocked.
  copy.lockCount = 0;
  return map.pixels && ummNewHdlFromHdl(map.pixels, &copy.pixels);
}

uint8_t* upmLockPixels(PixelMap& map) {
  if (!map.pixels) return nullptr;
  // Only the first lock and the last unlock reach the handle; nested ones just count.
  if (map.lockCount++ == 0) ommSetHdlLock(map.pixels, true);
  return map.row(0);
}

void upmUnlockPixels(PixelMap& map) {
  if (map.pixels && map.lockCount > 0 && --map.lockCount == 0) ommSetHdlLock(map.pixels, false);
}

bool upmSetAlignment(PixelMap& map, RowAlignment alignment) {
  PixelMap format = map;
  if (!upmInitPixelMap(format, map.width, map.height, map.depth, alignment, map.isColor, map.isIndexed)) return false;
  if (format.rowBytes < map.rowBytes) {
    // Rows move towards the start, so going from the top overwrites only rows already moved.
    for (int32_t y = 0; y < map.height; ++y) std::memmove(format.row(y), map.row(y), format.rowBytes);
  } else if (format.rowBytes > map.rowBytes) {
    if (!ommResizeHdl(map.pixels, static_cast<int64_t>(format.byteCount()))) return false;
    // Rows move towards the end, so the last must go first. From 3 to 4 bytes a row, row 2 moves
    // from offset 6 to 8 before row 1 takes 4 to 7.
    for (int32_t y = map.height - 1; y >= 0; --y) {
      std::memmove(format.row(y), map.row(y), map.rowBytes);
      std::fill(format.row(y) + map.rowBytes, format.row(y + 1), 0);
    }
  }
  return adoptFormat(map, format);
}

bool pixels::assign(PixelMap& map, const PixelMap& source) {
  // Fitting the handle comes first, since the copy needs room for the source's byteCount.
  if (!adoptFormat(map, source)) return false;
  std::copy_n(source.row(0), source.byteCount(), map.row(0));
  return true;
}

/*
 * Converts between screen images and the program's own pictures. A screen image becomes a 24-bit
 * map in one pass over its pixels. In the other direction a pixmap is fetched in horizontal bands:
 * imageFromBands asks for a range of rows, and the callback loads, converts and wraps just those.
 * Failures come back as false or as an empty image.
 */
#include "base/pixels/pixel_rows.h"
#include "base/pixels/windows_bitmap.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/gui/image_bands.h"

namespace {

gui::Image imageOfRows(IPixmap* pixmap, uint32_t depth, uint32_t width, int32_t top, int32_t rows) {
  OwnedPixelMap map;
  // Byte alignment leaves no padding between rows, the layout in which getPixels fills the buffer.
  if (!upmNewPixelMap(int32_t(width), rows, int32_t(depth), RowAlignment::kByte, depth > 8, false, map) ||
      FAILED(pixmap->getPixels(0, top, width, top + rows, static_cast<uint32_t>(map.byteCount()), map.row(0))) ||
      !upmSetPixelType(map, map.isColor ? 24 : 8, map.isColor, false)) {
    return {};
  }
  // Grey maps count 0 as white, but the grey image layout counts 0 as black.
  if (!map.isColor) pixels::invert(handleBytes(map.pixels));
  return gui::Image::fromPixels({map.width, map.height},
                                map.isColor ? gui::PixelLayout::kRgb24 : gui::PixelLayout::kGray8,
                                handleBytes(map.pixels), map.rowBytes);
}

}  // namespace

bool opmConvertFromWindowsBitmap(const gui::Image& image, PixelMap& map) {
  constexpr size_t kPixelBytes = 4;
  if (image.isNull()) return false;
  const auto [width, height] = image.size();
  if (!upmNewPixelMap(width, height, 24, RowAlignment::kByte, true, false, map)) return false;
  // An image for a dense screen stores more pixels than its size says.
  const ByteSpan stored = bytesOf(image.pixels());
  // A 10 by 10 image with 400 stored bytes is read directly. At twice the density it stores 1600,
  // and the pixels are then asked for by their logical position.
  const bool isOneToOne = stored.size() == size_t(width) * height * kPixelBytes;
  uint8_t* out = map.row(0);
  const uint8_t* in = stored.data();
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x, in += kPixelBytes) {
      // Stored pixels have blue first, so red is taken from the third byte; the fourth is ignored.
      const gui::Color color = isOneToOne ? gui::Color{in[2], in[1], in[0]} : image.pixel({x, y});
      for (const uint8_t level : {color.red, color.green, color.blue}) *out++ = level;
    }
  }
  return true;
}

gui::Image opmImageFromPixmap(IPixmap* pixmap) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!pixmap || FAILED(pixmap->getDimensions(&depth, &width, &height))) return {};
  return gui::imageFromBands({int32_t(width), int32_t(height)},
                             [&](int32_t top, int32_t rows) { return imageOfRows(pixmap, depth, width, top, rows); });
}

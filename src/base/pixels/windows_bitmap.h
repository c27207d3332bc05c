// Pixel maps to and from device-independent bitmaps (DIBs) and BMP files. No shared state.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "base/pixels/pixel_map.h"

struct IDataStream;
struct IPixmap;
namespace gui {
class Image;
}

enum class DibCompression : uint32_t { kNone = 0, kRle8 = 1, kRle4 = 2, kBitFields = 3 };

/// The 40 bytes that start a DIB, as they are stored.
struct BitmapInfoHeader {
  uint32_t size = sizeof(BitmapInfoHeader);
  int32_t width = 0;
  /// Negative when the top row is stored first.
  int32_t height = 0;
  uint16_t planes = 1;
  uint16_t bitCount = 0;
  DibCompression compression = DibCompression::kNone;
  uint32_t imageSize = 0;
  int32_t xPixelsPerMetre = 0;
  int32_t yPixelsPerMetre = 0;
  uint32_t colorsUsed = 0;
  uint32_t colorsImportant = 0;
};
static_assert(sizeof(BitmapInfoHeader) == 40);

struct RgbQuad {
  uint8_t blue = 0;
  uint8_t green = 0;
  uint8_t red = 0;
  uint8_t reserved = 0;
};

struct WindowsBitmap {
  BitmapInfoHeader header;
  /// With bit fields, the three masks come first.
  std::array<RgbQuad, 256> colorTable;
  /// Rows of dibStride() bytes.
  std::vector<uint8_t> bits;
};

constexpr uint64_t dibStride(uint32_t bitCount, uint32_t width) { return (uint64_t{bitCount} * width + 31) / 32 * 4; }

/// Top row first. Depth 2 becomes 4 bits, and colour of 24 or 32 bits becomes blue, green, red, 0.
bool opmConvertToNativeBitmap(const PixelMap& map, WindowsBitmap& bitmap);
inline bool opmConvertToWindowsBitmap(const PixelMap& map, WindowsBitmap& bitmap) {
  return opmConvertToNativeBitmap(map, bitmap);
}
void opmDisposeWindowsBitmap(WindowsBitmap& bitmap);

/// A packed DIB is header, colour table and rows in one block. These make a new one, bottom row first.
bool opmCreateWindowsDIB(const WindowsBitmap& bitmap, Handle& dib);
bool opmConvertToWindowsDIB(const PixelMap& map, Handle& dib);
/// Makes a new map. False when the DIB is compressed or does not fit in the block.
bool opmConvertFromWindowsDIB(std::span<const uint8_t> dib, PixelMap& map);

/// Makes a new 24-bit map from an image of the window system.
bool opmConvertFromWindowsBitmap(const gui::Image& image, PixelMap& map);
/// The pixmap as an image that can be drawn; a null image on failure.
gui::Image opmImageFromPixmap(IPixmap* pixmap);

bool opmSaveToBitmapFile(const WindowsBitmap& bitmap, const std::string& path);
/// Replaces the stream's contents with a BMP file. Only for depths 1, 8 and 24.
bool opmWritePixmapToBMP(IPixmap* pixmap, IDataStream* stream);

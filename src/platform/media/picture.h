// Decoded pixels as the importers deliver them: a plain value, opaque, top row first.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace media {

struct Size {
  uint32_t width = 0;
  uint32_t height = 0;

  bool empty() const { return width == 0 || height == 0; }
  uint64_t area() const { return uint64_t{width} * height; }
  bool operator==(const Size&) const = default;
};

inline constexpr uint32_t kInkChannels = 4;

struct Picture {
  Size size;
  /// 1: grey levels, in which 0 is black (pixel maps store the inverse). 3: red, green, blue.
  /// kInkChannels, only when asked for: cyan, magenta, yellow and black, in which 0 is no ink.
  uint32_t channels = 3;
  /// Rows without padding.
  std::vector<uint8_t> pixels;

  size_t rowBytes() const { return size_t{size.width} * channels; }
  uint8_t* row(size_t y) { return pixels.data() + y * rowBytes(); }
  const uint8_t* row(size_t y) const { return pixels.data() + y * rowBytes(); }
};

/// How stored rows have to be turned to stand upright, numbered as in TIFF and Exif.
enum class Orientation : uint16_t {
  kUpright = 1,
  kMirror = 2,
  kHalfTurn = 3,
  kFlip = 4,
  kTranspose = 5,
  kTurnRight = 6,
  kTransverse = 7,
  kTurnLeft = 8,
};

constexpr bool swapsSides(Orientation orientation) { return orientation >= Orientation::kTranspose; }

/// The size after turning, and equally the size before it.
constexpr Size turned(Size size, Orientation orientation) {
  return swapsSides(orientation) ? Size{size.height, size.width} : size;
}

/// The largest size of the same proportions that fits the box: never larger than `size`, and at
/// least one pixel each way. A side of the box that is 0 sets no limit.
Size fitInside(Size size, Size box);

Picture makeUpright(Picture picture, Orientation orientation);

}  // namespace media

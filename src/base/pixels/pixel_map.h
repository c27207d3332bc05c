// The raster image in memory: a descriptor that the caller owns, and a handle with the rows, top
// row first. One thread uses a map at a time. By depth, a pixel is:
//   1, 2, 4, 8  an index into the colour table, most significant bit first. In every grey table 0 is
//               white, so an 8-bit grey value v stands for the level 255 - v.
//   16          a big-endian word: an unused bit, then five bits each of red, green and blue
//   24          red, green, blue
//   32          red, green, blue, and a byte that carries no colour
#pragma once

#include <cstdint>
#include <utility>

#include "base/memory/handle.h"

/// What the rows are padded to.
enum class RowAlignment : int32_t { kByte = 0, kWord = 1, kLong = 2 };

struct ColorTableEntry {
  uint8_t blue;
  uint8_t green;
  uint8_t red;
};

/// Copying the descriptor does not copy the pixels.
struct PixelMap {
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  RowAlignment alignment = RowAlignment::kByte;
  int32_t rowBytes = 0;
  int32_t lockCount = 0;
  bool isColor = false;
  bool isIndexed = false;
  Handle pixels = nullptr;
  /// The built-in table of 2^depth entries when indexed, else null.
  const ColorTableEntry* colorTable = nullptr;

  bool isGrey8() const { return depth == 8 && !isColor; }
  size_t byteCount() const { return static_cast<size_t>(rowBytes) * static_cast<size_t>(height); }
  /// Valid until the map is next resized or converted.
  uint8_t* row(int32_t y) const { return pixels->data + static_cast<ptrdiff_t>(y) * rowBytes; }
};

/// Fills in everything but the handle. False, with nothing written, for an impossible pixel type or
/// a size that no handle can hold.
bool upmInitPixelMap(PixelMap& map, int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor,
                     bool isIndexed);
/// The pixels start as zero bytes.
bool upmNewPixelMap(int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor, bool isIndexed,
                    PixelMap& map);
/// Describes the same bytes anew, and cuts them or extends them with zeros to fit.
bool upmSetPixelMap(PixelMap& map, int32_t width, int32_t height, int32_t depth, RowAlignment alignment, bool isColor,
                    bool isIndexed);
bool upmDisposePixelMap(PixelMap& map);

/// Locks nest. The pixels of a locked map do not move, so whatever must enlarge them fails.
uint8_t* upmLockPixels(PixelMap& map);
void upmUnlockPixels(PixelMap& map);

bool upmSetAlignment(PixelMap& map, RowAlignment alignment);
/// Converts the pixels, with error diffusion when colours are lost.
bool upmSetPixelType(PixelMap& map, int32_t depth, bool isColor, bool isIndexed);

/// A map that disposes of its pixels.
class OwnedPixelMap : public PixelMap {
 public:
  OwnedPixelMap() = default;
  OwnedPixelMap(OwnedPixelMap&& other) noexcept : PixelMap(other.release()) {}
  OwnedPixelMap& operator=(OwnedPixelMap&& other) noexcept {
    std::swap<PixelMap>(*this, other);
    return *this;
  }
  ~OwnedPixelMap() { upmDisposePixelMap(*this); }

  /// Gives the pixels to the caller.
  [[nodiscard]] PixelMap release() { return std::exchange<PixelMap>(*this, {}); }
};

/// Makes `copy` a new map with the same pixels.
bool upmCopyPixelMap(const PixelMap& map, PixelMap& copy);

// libjpeg over a block or a stream. Data that end early fail the read; nothing is reported.
#pragma once

#include <vector>

#include "base/pixels/pixel_map.h"
#include "platform/media/codecs/jpeg_guard.h"

struct IDataStream;

namespace pixels {

class JpegReader : private jpeg_source_mgr {
 public:
  explicit JpegReader(ByteSpan bytes);
  /// Reads from the stream's start.
  explicit JpegReader(IDataStream* stream);

  /// Must succeed before anything below is used.
  bool readHeader();
  const jpeg_decompress_struct& header() { return *codec_.get(); }
  /// Whether the data are long enough for the size that the header claims.
  bool isPlausible();

  /// Makes a new map at the scale 1/divisor: 8-bit grey, 24-bit colour or 32-bit CMYK.
  bool decode(unsigned divisor, RowAlignment alignment, PixelMap& map);

 private:
  JpegReader();
  bool refill();
  void skip(size_t count);

  media::JpegDecompressor codec_;
  IDataStream* stream_ = nullptr;
  uint64_t size_ = 0;
  uint64_t position_ = 0;
  std::vector<uint8_t> buffer_;
};

inline constexpr unsigned kLargestJpegDivisor = 8;

constexpr int64_t reducedSide(int64_t side, unsigned divisor) { return (side + divisor - 1) / divisor; }

/// The largest of 1, 2, 4 and 8 that keeps a side at or above its wanted size (0: no wish).
unsigned jpegDivisorFor(int64_t width, int64_t height, int32_t wantedWidth, int32_t wantedHeight);

}  // namespace pixels

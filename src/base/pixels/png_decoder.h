// Decodes a PNG file to rows in the pixel-map conventions: 8-bit grey or 24-bit colour, with
// transparency laid over the file's background colour, or white. Damage reports Error::kBadImageData.
#pragma once

#include "base/pixels/data_loading.h"
#include "base/pixels/pixel_map.h"
#include "platform/media/codecs/png_guard.h"

namespace pixels {

class PngDecoder {
 public:
  /// Reads from the data's present position.
  explicit PngDecoder(CBaseDL& data) : data_(data) {}

  /// Must succeed before anything below is used.
  bool readHeader();
  int32_t width() const { return static_cast<int32_t>(png_get_image_width(guard_.png(), guard_.info())); }
  int32_t height() const { return static_cast<int32_t>(png_get_image_height(guard_.png(), guard_.info())); }
  int32_t depth() const { return png_get_channels(guard_.png(), guard_.info()) * 8; }
  size_t rowBytes() const { return png_get_rowbytes(guard_.png(), guard_.info()); }

  /// Each pass reads every row, adding its pixels to those that the earlier passes left there.
  int passes() const { return passes_; }
  bool readRow(uint8_t* row);
  bool finish();

  /// Does all the passes into a map of the picture's size and depth, and finishes.
  bool readInto(const PixelMap& map);

 private:
  template <class Calls>
  bool run(Calls calls);
  bool supply(MutableByteSpan bytes);
  void requestTransformations();

  CBaseDL& data_;
  media::PngReadGuard guard_;
  int passes_ = 1;
  bool afterEndChunkType_ = false;
};

}  // namespace pixels

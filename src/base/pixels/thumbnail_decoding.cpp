/*
 * Decodes the picture in a thumbnail. The items of the pack first describe a map without pixels,
 * and the compression item then selects the decoder that fills it. The decoders compare the data
 * with that description before they make room for pixels, so a small thumbnail cannot claim a huge
 * map. The caller's map receives the result only when decoding succeeds.
 */
#include "base/codec/lzw.h"
#include "base/pack/pack_view.h"
#include "base/pixels/jpeg_reader.h"
#include "base/pixels/pixel_rows.h"
#include "base/pixels/png_decoder.h"
#include "base/pixels/thumbnail.h"

using namespace thumbnail;

namespace {

/// No LZW code stands for more bytes than the dictionary has entries.
constexpr size_t kBestLzwCompression = 4096;

// Each decoder is given a map that is described but has no pixels yet, and allocates them only when
// the data can fill it.

bool allocate(PixelMap& map) { return ommNewHdl(static_cast<int32_t>(map.byteCount()), &map.pixels); }

bool decodeUncompressed(ByteSpan data, PixelMap& map) {
  // Surplus data is accepted and ignored; too little is refused before allocating.
  if (data.size() < map.byteCount() || !allocate(map)) return false;
  std::copy_n(data.data(), map.byteCount(), map.row(0));
  // Uncompressed grey counts 0 as black, the reverse of a map.
  if (!map.isColor) pixels::invert(handleBytes(map.pixels));
  return true;
}

bool decodeLzw(ByteSpan data, PixelMap& map) {
  // Even at the best possible ratio the data must be able to fill the map: 1,000,000 bytes of
  // pixels need at least 244 bytes of data, so 243 are refused.
  if (map.byteCount() / kBestLzwCompression > data.size() || !allocate(map)) return false;
  if (!ulzDecompressLZW(data, handleBytes(map.pixels))) return false;
  // LZW data of depth 24 has red and blue in the opposite order to a map.
  if (map.depth == 24) pixels::exchangeRedAndBlue(handleBytes(map.pixels));
  return true;
}

bool decodeJpeg(ByteSpan data, int32_t wantedWidth, int32_t wantedHeight, PixelMap& map) {
  const unsigned reduction = pixels::jpegDivisorFor(map.width, map.height, wantedWidth, wantedHeight);
  pixels::JpegReader reader(data);
  // One component matches depth 8 and three match depth 24.
  if (!reader.readHeader() || reader.header().num_components * 8 != map.depth) return false;
  // The data may hold a larger picture than the thumbnail states.
  for (unsigned divisor = 1; divisor <= pixels::kLargestJpegDivisor; divisor *= 2) {
    if (pixels::reducedSide(reader.header().image_width, divisor) == pixels::reducedSide(map.width, reduction) &&
        pixels::reducedSide(reader.header().image_height, divisor) == pixels::reducedSide(map.height, reduction)) {
      return reader.decode(divisor, RowAlignment::kByte, map);
    }
  }
  return false;
}

bool decodePng(ByteSpan data, PixelMap& map) {
  CBaseDL input;
  input.OpenFromMemory(data);
  pixels::PngDecoder decoder(input);
  if (!decoder.readHeader() || decoder.width() != map.width || decoder.height() != map.height) return false;
  // A palette picture is stored as 8-bit colour, and its own palette is expanded.
  const int32_t depth = map.depth == 8 && map.isColor ? 24 : map.depth;
  return decoder.depth() == depth &&
         upmNewPixelMap(map.width, map.height, depth, RowAlignment::kByte, depth > 8, false, map) &&
         decoder.readInto(map);
}

}  // namespace

bool uthDecompressThumbnail(Handle thumbnail, int32_t wantedWidth, int32_t wantedHeight, PixelMap& map) {
  // Cleared before the first check, so the caller finds no pixels after a failure.
  map.pixels = nullptr;
  const PackView pack(thumbnail);
  const ByteSpan data = pack[kData].data();
  const std::optional<int32_t> colorKind = pack.getLong(kColorKind);
  const std::optional<int32_t> compression = pack.getLong(kCompression);
  OwnedPixelMap decoded;
  // A missing width, height or depth counts as 0 and ends here, as does a missing colour kind or
  // compression.
  if (data.empty() || !colorKind || !compression ||
      !upmInitPixelMap(decoded, pack.getLong(kWidth).value_or(0), pack.getLong(kHeight).value_or(0),
                       pack.getLong(kDepth).value_or(0), RowAlignment::kByte, colorKind == kColor, false) ||
      decoded.byteCount() == 0) {
    return false;
  }
  // A compression value outside these four matches no branch and gives false.
  const bool done = (compression == kUncompressed && decodeUncompressed(data, decoded)) ||
                    (compression == kLzw && decodeLzw(data, decoded)) ||
                    (compression == kJpeg && decodeJpeg(data, wantedWidth, wantedHeight, decoded)) ||
                    (compression == kPng && decodePng(data, decoded));
  if (done) map = decoded.release();
  return done;
}

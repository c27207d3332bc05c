/*
 * Recognises PNG data by its signature and reads size and colour from the IHDR chunk without
 * decompressing anything. The header function steps through the whole chunk list by the stated
 * lengths, so it also notices data that end too early. Checksums are skipped, not verified.
 */
#include "base/pixels/png_utilities.h"

#include <png.h>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"

namespace {

constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
constexpr size_t kCrcBytes = 4;

// Sets the results after the colour type is accepted, so a refused header leaves them unchanged.
// The skipped byte is the bit depth: a 2-bit grey picture is still reported as 8.
bool readHeaderChunk(ByteReader chunk, int32_t& width, int32_t& height, int32_t& depth, bool& isColor) {
  const int32_t statedWidth = chunk.i32();
  const int32_t statedHeight = chunk.i32();
  chunk.skip(sizeof(uint8_t));
  const uint8_t type = chunk.u8();
  if (!chunk.ok()) return false;
  const bool isGrey = type == PNG_COLOR_TYPE_GRAY || type == PNG_COLOR_TYPE_GRAY_ALPHA;
  const bool isRgb = type == PNG_COLOR_TYPE_RGB || type == PNG_COLOR_TYPE_RGB_ALPHA;
  if (!isGrey && !isRgb && type != PNG_COLOR_TYPE_PALETTE) return fail(Error::kBadImageData, "unknown colour type");
  width = statedWidth;
  height = statedHeight;
  depth = isRgb ? 24 : 8;
  isColor = !isGrey;
  return true;
}

}  // namespace

bool pngIsPNGBuffer(ByteSpan bytes) { return ByteReader(bytes).consume(kSignature); }

bool pngIsPNGStream(IDataStream* stream) {
  std::array<uint8_t, kSignature.size()> head{};
  // The size is compared first, so a stream shorter than the signature is turned down without a
  // read.
  return stream && streams::size(stream) >= head.size() && streams::readAt(stream, 0, head) && pngIsPNGBuffer(head);
}

bool pngGetInfoBuffer(ByteSpan bytes, int32_t& width, int32_t& height, int32_t& depth, bool& isColor) {
  ByteReader reader(bytes, ByteOrder::kBig);
  if (!reader.consume(kSignature)) return false;
  while (!reader.atEnd()) {
    const uint32_t length = reader.u32();
    const FourCC type = reader.u32();
    const ByteReader chunk = reader.subReader(length);
    if (type == "IHDR"_fcc && !readHeaderChunk(chunk, width, height, depth, isColor)) return false;
    // The checksum of IEND may be missing wholly or in part: with 1 byte left, 1 is skipped. For
    // other chunks the full 4 bytes must be there, or the reader ends up not ok.
    reader.skip(type == "IEND"_fcc ? std::min(kCrcBytes, reader.remaining()) : kCrcBytes);
  }
  return reader.ok();
}

/*
 * Writes a grey or RGB picture as an uncompressed bitmap: the headers, a palette for grey, then
 * the rows from the bottom up. WriteBMP works out the size of the file first, because the header
 * in front of the pixels has to state it. CMYK is refused before anything is written.
 */
#include "base/bytes/byte_writer.h"
#include "base/pixels/pixel_rows.h"
#include "base/values/stream_access.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

constexpr uint32_t kHeaderSize = 14 + 40;
constexpr uint32_t kPaletteEntries = 256;

std::vector<uint8_t> headerOf(const OutputPicture& picture, uint32_t paletteEntries, uint64_t fileSize) {
  const PictureFormat& format = picture.rows.format();
  const uint32_t perMetre = toPixels(picture.parameters.resolution / kCentimetresPerInch * 100).value_or(0);
  ByteWriter header;
  header.text("BM").u32(static_cast<uint32_t>(fileSize)).u32(0).u32(kHeaderSize + 4 * paletteEntries);
  header.u32(40).u32(format.width).u32(format.height).u16(1).u16(static_cast<uint16_t>(format.depth())).u32(0);
  header.u32(static_cast<uint32_t>(format.rowBytes() * format.height)).u32(perMetre).u32(perMetre);
  return header.u32(paletteEntries).u32(paletteEntries).take();
}

std::vector<uint8_t> greyPalette() {
  ByteWriter palette;
  // Level 128 gives 0x00808080, with equal colours and a zero fourth byte.
  for (uint32_t level = 0; level < kPaletteEntries; ++level) palette.u32(level * 0x010101);
  return palette.take();
}

}  // namespace

bool WriteBMP(const OutputPicture& picture, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  if (format.space == ColorSpace::kCmyk) return false;
  const bool isGrey = format.space == ColorSpace::kGrey;
  const uint32_t paletteEntries = isGrey ? kPaletteEntries : 0;
  // Rows are padded to a multiple of four bytes: 10 RGB pixels are 30 bytes and take 32.
  std::vector<uint8_t> row((format.rowBytes() + 3) / 4 * 4);
  // Computed in 64 bits, so that the check against UINT32_MAX sees the true size and not a wrapped
  // one.
  const uint64_t fileSize = kHeaderSize + 4 * paletteEntries + uint64_t{row.size()} * format.height;
  if (fileSize > UINT32_MAX || !streams::write(stream, headerOf(picture, paletteEntries, fileSize)) ||
      (isGrey && !streams::write(stream, greyPalette()))) {
    return false;
  }
  // The test comes before the decrement, so the loop ends after row 0 although `y` is unsigned.
  for (uint32_t y = format.height; y-- > 0;) {
    if (!picture.rows.readRow(y, row.data())) return false;
    if (!isGrey) pixels::exchangeRedAndBlue({row.data(), format.rowBytes()});
    if (!streams::write(stream, row)) return false;
  }
  return SUCCEEDED(stream->flush());
}

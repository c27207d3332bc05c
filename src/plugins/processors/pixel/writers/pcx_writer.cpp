/*
 * Writes a grey or RGB picture as PCX: a header of 128 bytes, the rows split into colour planes,
 * and for grey a palette at the end. WritePCX sorts the samples of each row into planes, then
 * stores them as they are or sends each plane through packLine. The header and the plane layout
 * share one lineBytes, and they must agree for the rows to be readable.
 */
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

/// A row's length must fit its field.
constexpr uint32_t kLargestSide = 65534;

std::vector<uint8_t> headerOf(const OutputPicture& picture, size_t lineBytes) {
  constexpr uint8_t kManufacturer = 10;
  constexpr uint8_t kVersion = 5;
  constexpr uint8_t kColor = 1;
  constexpr uint8_t kGrey = 2;
  constexpr size_t kHeaderSize = 128;
  const PictureFormat& format = picture.rows.format();
  const auto resolution =
      static_cast<uint16_t>(std::min(toPixels(picture.parameters.resolution).value_or(0), uint32_t{UINT16_MAX}));
  ByteWriter header;
  header.u8(kManufacturer).u8(kVersion).u8(picture.parameters.compression != Compression::kNone).u8(8);
  // The window is given by its first and last pixel, so a width of 640 is stored as 639. The
  // 32-bit zero covers both starting coordinates.
  header.u32(0).u16(static_cast<uint16_t>(format.width - 1)).u16(static_cast<uint16_t>(format.height - 1));
  header.u16(resolution).u16(resolution);
  for (int level = 15; level >= 0; --level)
    header.bytes(std::array<uint8_t, 3>{uint8_t(level), uint8_t(level), uint8_t(level)});
  header.u8(0).u8(static_cast<uint8_t>(format.channels())).u16(static_cast<uint16_t>(lineBytes));
  return header.u16(format.space == ColorSpace::kGrey ? kGrey : kColor).alignTo(kHeaderSize).take();
}

// A run becomes a count byte, 0xC0 plus the length, and then the value. The caller passes one
// plane at a time, so no run crosses into the next plane.
void packLine(ByteSpan line, ByteWriter& packed) {
  constexpr uint8_t kRunMark = 0xC0;
  constexpr size_t kLongestRun = 63;
  while (!line.empty()) {
    const uint8_t value = line.front();
    const auto differs = [value](uint8_t byte) { return byte != value; };
    // The count has six bits, so 100 equal bytes come out as runs of 63 and 37.
    const ByteSpan reach = line.first(std::min(kLongestRun, line.size()));
    const size_t run = std::ranges::find_if(reach, differs) - reach.begin();
    // A single byte below 0xC0 stands for itself. A lone 0xC5 would be read as a count, so it
    // becomes 0xC1 0xC5, while three bytes of 7 become 0xC3 0x07.
    if (run > 1 || value >= kRunMark) packed.u8(static_cast<uint8_t>(kRunMark + run));
    packed.u8(value);
    line = line.subspan(run);
  }
}

std::vector<uint8_t> greyPalette() {
  constexpr uint8_t kPaletteMark = 12;
  ByteWriter palette;
  palette.u8(kPaletteMark);
  for (int level = 0; level < 256; ++level) palette.u8(uint8_t(level)).u8(uint8_t(level)).u8(uint8_t(level));
  return palette.take();
}

}  // namespace

bool WritePCX(const OutputPicture& picture, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  if (format.space == ColorSpace::kCmyk || format.width > kLargestSide || format.height > kLargestSide) return false;
  const size_t channels = format.channels();
  // Lines have an even length: 5 pixels take 6 bytes. A width of 65535 would give 65536, which the
  // 16-bit field cannot hold.
  const size_t lineBytes = (size_t{format.width} + 1) / 2 * 2;
  if (!streams::write(stream, headerOf(picture, lineBytes))) return false;

  std::vector<uint8_t> row(format.rowBytes());
  std::vector<uint8_t> planes(lineBytes * channels);
  ByteWriter packed;
  for (uint32_t y = 0; y < format.height; ++y) {
    if (!picture.rows.readRow(y, row.data())) return false;
    // With three channels and lines of 6 bytes, sample 4 is the second channel of pixel 1 and goes
    // to 1 * 6 + 1 = 7. The padding byte of an odd width is not touched and stays zero.
    for (size_t at = 0; at < row.size(); ++at) planes[at % channels * lineBytes + at / channels] = row[at];
    packed.clear();
    if (picture.parameters.compression == Compression::kNone) {
      packed.bytes(planes);
    } else {
      for (size_t plane = 0; plane < channels; ++plane) {
        packLine(ByteSpan(planes).subspan(plane * lineBytes, lineBytes), packed);
      }
    }
    if (!streams::write(stream, packed.view())) return false;
  }
  return (format.space != ColorSpace::kGrey || streams::write(stream, greyPalette())) && SUCCEEDED(stream->flush());
}

/*
 * Writes a picture as a header of 2048 bytes followed by its rows, each split into one line per
 * separation. The header gives the size in inches and in pixels as text of fixed width. WriteSCT
 * checks the resolution before it calls headerOf, which divides by it.
 */
#include <cmath>

#include "base/bytes/byte_writer.h"
#include "base/pixels/pixel_rows.h"
#include "base/values/stream_access.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

/// Such as "+.20000000E+01" for 2.
std::string exponentialText(double value) {
  constexpr double kMantissaUnits = 1e8;
  int exponent = 0;
  // 25 becomes 0.25 with exponent 2. A value below 0.1 is not scaled up: 0.05 gives
  // "+.05000000E+00".
  for (; value >= 1; ++exponent) value /= 10;
  auto mantissa = std::llround(value * kMantissaUnits);
  // Rounding can add a ninth digit: 0.999999999 gives 100000000, which becomes 10000000 with the
  // exponent raised by one.
  if (mantissa >= static_cast<int64_t>(kMantissaUnits)) {
    mantissa /= 10;
    ++exponent;
  }
  char text[40];
  std::snprintf(text, sizeof text, "+.%08lldE+%02d", mantissa, exponent);
  return text;
}

std::string countText(uint32_t count) {
  char text[20];
  // A sign and eleven digits, so 640 becomes "+00000000640".
  std::snprintf(text, sizeof text, "%+012d", static_cast<int>(count));
  return text;
}

std::vector<uint8_t> headerOf(const OutputPicture& picture) {
  constexpr size_t kNameLength = 80;
  constexpr size_t kParametersStart = 1024;
  constexpr size_t kHeaderSize = 2048;
  constexpr uint8_t kInches = 1;
  const PictureFormat& format = picture.rows.format();
  const auto separations = static_cast<uint8_t>(format.channels());
  // One bit per separation: three channels set the lowest three, four set all four, and grey sets
  // just the fourth.
  const uint8_t mask = separations == 1 ? 8 : separations == 3 ? 7 : 15;
  const double resolution = picture.parameters.resolution;
  ByteWriter header;
  header.text(std::string(kNameLength, ' ')).text("CT").alignTo(kParametersStart);
  header.u8(kInches).u8(separations).u8(0).u8(mask);
  header.text(exponentialText(format.height / resolution)).text(exponentialText(format.width / resolution));
  return header.text(countText(format.height)).text(countText(format.width)).alignTo(kHeaderSize).take();
}

}  // namespace

bool WriteSCT(const OutputPicture& picture, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  if (!(picture.parameters.resolution > 0) || !streams::write(stream, headerOf(picture))) return false;
  const size_t channels = format.channels();
  const size_t lineBytes = (size_t{format.width} + 1) / 2 * 2;
  std::vector<uint8_t> row(format.rowBytes());
  std::vector<uint8_t> lines(lineBytes * channels);
  for (uint32_t y = 0; y < format.height; ++y) {
    if (!picture.rows.readRow(y, row.data())) return false;
    // Done on the row and not on `lines`, so the padding byte of an odd width stays zero.
    if (format.space == ColorSpace::kCmyk) pixels::invert(row);
    // With four channels and lines of 6 bytes, sample 9 is channel 1 of pixel 2 and goes to 1 * 6
    // + 2 = 8.
    for (size_t at = 0; at < row.size(); ++at) lines[at % channels * lineBytes + at / channels] = row[at];
    if (!streams::write(stream, lines)) return false;
  }
  return SUCCEEDED(stream->flush());
}

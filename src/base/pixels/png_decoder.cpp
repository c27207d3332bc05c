/*
 * Drives libpng to deliver rows of 8-bit grey or 24-bit colour from a data source. readHeader must
 * come first: it installs the read callback, checks the size and sets up the conversions. Rows are
 * then read once per pass, and finish reads the rest of the file. The libpng calls go through run,
 * which reports a failure as bad image data.
 */
#include "base/pixels/png_decoder.h"

#include "base/error/error.h"

namespace pixels {
namespace {

constexpr std::array<uint8_t, 4> kEndChunkType = {'I', 'E', 'N', 'D'};
// The end chunk is empty, so its checksum covers only the type and is constant.
constexpr std::array<uint8_t, 4> kEndChunkCrc = {0xAE, 0x42, 0x60, 0x82};
/// Deflate cannot shrink data further, which unmasks a header with a false size.
constexpr uint64_t kBestCompression = 1032;

}  // namespace

template <class Calls>
bool PngDecoder::run(Calls calls) {
  return guard_.run(calls) || reportError(Error::kBadImageData, guard_.message());
}

/// Some writers leave out the last checksum of the file, which is always the same.
bool PngDecoder::supply(MutableByteSpan bytes) {
  if (bytes.size() > data_.BytesLeft()) {
    if (!afterEndChunkType_ || bytes.size() != kEndChunkCrc.size()) return false;
    std::ranges::copy(kEndChunkCrc, bytes.begin());
  } else if (!data_.ReadBytes(bytes.data(), bytes.size())) {
    return false;
  }
  // libpng reads a chunk's length and type together, so the type is the last four bytes of that
  // read. The flag describes only the read just before the next one.
  afterEndChunkType_ =
      bytes.size() >= kEndChunkType.size() && std::ranges::equal(bytes.last(kEndChunkType.size()), kEndChunkType);
  return true;
}

bool PngDecoder::readHeader() {
  const uint64_t fileBytes = data_.BytesLeft();
  return run([&] {
    png_set_read_fn(guard_.png(), this, [](png_structp png, png_bytep bytes, size_t count) {
      if (!static_cast<PngDecoder*>(png_get_io_ptr(png))->supply({bytes, count})) png_error(png, "the data end early");
    });
    png_read_info(guard_.png(), guard_.info());
    // At this ratio a 1000-byte file can hold at most 1,032,000 bytes of rows; a header that
    // claims more is refused before a map is allocated.
    if (rowBytes() * height() / kBestCompression > fileBytes) png_error(guard_.png(), "too few data for the size");
    // The requests need the header's background colour, and png_read_update_info must follow them
    // so that rowBytes and depth describe the converted rows.
    requestTransformations();
    png_read_update_info(guard_.png(), guard_.info());
  });
}

void PngDecoder::requestTransformations() {
  png_structp png = guard_.png();
  png_set_strip_16(png);
  png_set_expand(png);
  png_color_16 white{0, 255, 255, 255, 255};
  png_color_16p background = nullptr;
  if (png_get_bKGD(png, guard_.info(), &background)) {
    // The file's background colour is in the file's own format and must be expanded like the
    // pixels; the white below is already 8-bit.
    png_set_background(png, background, PNG_BACKGROUND_GAMMA_FILE, 1, 1.0);
  } else {
    png_set_background(png, &white, PNG_BACKGROUND_GAMMA_SCREEN, 0, 1.0);
  }
  // Grey must be stored with 0 as white, as pixel maps hold it.
  png_set_invert_mono(png);
  passes_ = png_set_interlace_handling(png);
}

bool PngDecoder::readRow(uint8_t* row) {
  return run([&] { png_read_row(guard_.png(), row, nullptr); });
}

bool PngDecoder::finish() {
  return run([&] { png_read_end(guard_.png(), nullptr); });
}

bool PngDecoder::readInto(const PixelMap& map) {
  // Rows are written straight into the map, so each must have room for a full decoded row.
  if (map.height != height() || size_t(map.rowBytes) < rowBytes()) return false;
  for (int pass = 0; pass < passes_; ++pass) {
    for (int32_t y = 0; y < map.height; ++y) {
      if (!readRow(map.row(y))) return false;
    }
  }
  return finish();
}

}  // namespace pixels

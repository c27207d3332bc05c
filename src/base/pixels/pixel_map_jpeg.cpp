/*
 * Turns JPEG data into pixel maps and pixel maps into JPEG data. Both loading functions share
 * decode, which picks a scale from the header, decodes into an owned map and, for CMYK, may
 * multiply the inks down to 24-bit colour. Encoding goes through upmPixelMapToJPEGStream, which
 * feeds libjpeg one row at a time; the handle version only collects the pieces.
 */
#include "base/pixels/pixel_map_jpeg.h"

#include "base/error/error.h"
#include "base/pixels/jpeg_output.h"
#include "base/pixels/jpeg_reader.h"
#include "base/pixels/pixel_rows.h"

namespace {

enum class CmykHandling { kKeep, kConvert };

/// This APP13 segment marks YCCK data whose inks are to be multiplied out to RGB.
bool hasRgbMark(const jpeg_decompress_struct& header) {
  constexpr std::string_view kMark = "Reviv";
  for (auto* marker = header.marker_list; marker; marker = marker->next) {
    // The segment's whole data must equal the mark; a longer segment that merely begins with it
    // does not count.
    if (std::ranges::equal(ByteSpan(marker->data, marker->data_length), bytesOf(kMark))) return true;
  }
  return false;
}

/// The map holds inverted inks, in which 255 is none.
bool multiplyInks(PixelMap& map, unsigned divisor) {
  // `rgb` describes the same handle with narrower rows, so the conversion runs in place. Four
  // bytes are read for three written, so writing never overtakes reading, and black is fetched
  // before its pixel is written.
  PixelMap rgb = map;
  if (!upmInitPixelMap(rgb, map.width, map.height, 24, map.alignment, true, false)) return false;
  for (int32_t y = 0; y < map.height; ++y) {
    const uint8_t* in = map.row(y);
    uint8_t* out = rgb.row(y);
    for (int32_t x = 0; x < map.width; ++x, in += 4) {
      const unsigned black = in[3];
      // Colour and black scale each other: 200 with black 128 gives 25600 / 255 = 100. With
      // divisor 256, paper white (255, 255) comes out as 254, not 255.
      for (size_t c = 0; c < pixels::kRgbBytes; ++c) *out++ = static_cast<uint8_t>(in[c] * black / divisor);
    }
  }
  // Only now does the map itself become 24-bit, and its handle is cut to the smaller size.
  return upmSetPixelMap(map, map.width, map.height, 24, map.alignment, true, false);
}

bool decode(ByteSpan jpeg, RowAlignment alignment, int32_t wantedWidth, int32_t wantedHeight, CmykHandling cmyk,
            PixelMap& map) {
  // A failure at any later step leaves the caller with a null handle.
  map.pixels = nullptr;
  pixels::JpegReader reader(jpeg);
  if (!reader.readHeader()) return false;
  const jpeg_decompress_struct& header = reader.header();
  // Read before decoding, because libjpeg drops its marker list when a decompression finishes or
  // is aborted.
  const bool markedAsRgb = header.jpeg_color_space == JCS_YCCK && hasRgbMark(header);
  const bool inksAreInverted = header.saw_Adobe_marker;
  const unsigned divisor = pixels::jpegDivisorFor(header.image_width, header.image_height, wantedWidth, wantedHeight);

  OwnedPixelMap decoded;
  if (!reader.decode(divisor, alignment, decoded)) return false;
  // The mark forces the conversion even when the caller asked to keep CMYK.
  if (decoded.depth == 32 && (markedAsRgb || cmyk == CmykHandling::kConvert)) {
    // multiplyInks expects 255 to mean no ink. Data without the Adobe marker are taken as the
    // opposite and turned round first.
    if (!inksAreInverted) pixels::invert(handleBytes(decoded.pixels));
    if (!multiplyInks(decoded, markedAsRgb ? 256 : 255)) return false;
  }
  map = decoded.release();
  return true;
}

const uint8_t* greyLevels(const PixelMap& map, int32_t y, std::vector<uint8_t>& buffer) {
  buffer.resize(map.width);
  const uint8_t* row = map.row(y);
  // The table lookup turns stored values, where 0 is white, into the levels JPEG expects, where 0
  // is black. Green serves as well as red or blue because they are equal in a grey entry.
  for (size_t x = 0; x < buffer.size(); ++x) buffer[x] = map.colorTable[pixels::indexAt(row, x, map.depth)].green;
  return buffer.data();
}

}  // namespace

bool upmNewPixelMapFromJPEG(ByteSpan jpeg, RowAlignment alignment, int32_t wantedWidth, int32_t wantedHeight,
                            PixelMap& map) {
  return decode(jpeg, alignment, wantedWidth, wantedHeight, CmykHandling::kKeep, map);
}

bool upmNewDisplayPixelMapFromJPEG(ByteSpan jpeg, RowAlignment alignment, int32_t wantedWidth, int32_t wantedHeight,
                                   PixelMap& map) {
  return decode(jpeg, alignment, wantedWidth, wantedHeight, CmykHandling::kConvert, map);
}

bool upmPixelMapToJPEG(const PixelMap& map, int32_t quality, Handle jpeg) {
  // Checked before the handle is emptied, so a bad argument leaves its old content in place.
  if (!jpeg || (map.depth != 8 && map.depth != 24)) return fail(Error::kBadArgument);
  return ommResizeHdl(jpeg, 0) && upmPixelMapToJPEGStream(map, quality, [jpeg](ByteSpan piece) {
           return ummAppendPtrToHdl(piece.data(), static_cast<int32_t>(piece.size()), jpeg);
         });
}

bool upmPixelMapToJPEGStream(const PixelMap& map, int32_t quality, const JpegWriteProc& write) {
  pixels::JpegOutput output(write);
  media::JpegCompressor codec;
  if (!map.pixels || !codec.create(output)) return false;
  const bool isGrey = map.isIndexed && !map.isColor;
  codec->image_width = map.width;
  codec->image_height = map.height;
  codec->input_components = isGrey ? 1 : 3;
  codec->in_color_space = isGrey ? JCS_GRAYSCALE : JCS_RGB;
  // Kept outside the lambda so that the rows share one allocation.
  std::vector<uint8_t> buffer;
  return codec.run([&] {
    // libjpeg derives its defaults from in_color_space, so that must be set already. The defaults
    // also reset quality and DCT method, so both are chosen afterwards.
    jpeg_set_defaults(codec.get());
    jpeg_set_quality(codec.get(), quality, FALSE);
    codec->dct_method = JDCT_IFAST;
    jpeg_start_compress(codec.get(), TRUE);
    for (int32_t y = 0; y < map.height; ++y) {
      auto* row = const_cast<JSAMPROW>(isGrey ? greyLevels(map, y, buffer) : pixels::rgbRow(map, y, buffer));
      jpeg_write_scanlines(codec.get(), &row, 1);
    }
    jpeg_finish_compress(codec.get());
  });
}

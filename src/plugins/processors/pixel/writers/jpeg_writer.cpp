/*
 * Compresses a picture to JPEG, with its IPTC data and colour profile in application markers ahead
 * of the rows. WriteJPEG prepares the markers first and then makes its library calls inside
 * codec.run, whose result decides the outcome. The library needs a fixed order: settings, start,
 * markers, rows, finish. photoshopBlockWith also serves the TIFF writer.
 */
#include "base/bytes/byte_writer.h"
#include "base/pixels/jpeg_output.h"
#include "base/pixels/pixel_rows.h"
#include "base/values/stream_access.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

constexpr int kApp2 = JPEG_APP0 + 2;
constexpr int kApp13 = JPEG_APP0 + 13;
// A marker holds at most 65533 bytes of data, so a piece and its signature fit with room to spare.
constexpr size_t kMostPerMarker = 32000;

struct Marker {
  int code;
  std::vector<uint8_t> data;
};

using Markers = std::vector<Marker>;

void addPhotoshopMarkers(Markers& markers, ByteSpan block) {
  // A block of 70000 bytes gives three markers with 32000, 32000 and 6000 bytes, each with the
  // signature in front.
  for (size_t start = 0; start < block.size(); start += kMostPerMarker) {
    ByteWriter writer;
    writer.text("Photoshop 3.0").u8(0).bytes(block.subspan(start, std::min(kMostPerMarker, block.size() - start)));
    markers.push_back({kApp13, writer.take()});
  }
}

/// The count of markers is a byte, so a larger profile is left out.
void addProfileMarkers(Markers& markers, ByteSpan profile) {
  // Rounds up, so 70000 bytes need three markers. An empty profile gives a count of 0 and adds
  // nothing.
  const size_t count = (profile.size() + kMostPerMarker - 1) / kMostPerMarker;
  if (count > UINT8_MAX) return;
  for (size_t index = 0; index < count; ++index) {
    const ByteSpan rest = profile.subspan(index * kMostPerMarker);
    ByteWriter writer;
    // Pieces are numbered from 1 and each repeats the total, which lets a reader join them in
    // order.
    writer.text("ICC_PROFILE").u8(0).u8(static_cast<uint8_t>(index + 1)).u8(static_cast<uint8_t>(count));
    writer.bytes(rest.first(std::min(kMostPerMarker, rest.size())));
    markers.push_back({kApp2, writer.take()});
  }
}

void setUp(jpeg_compress_struct& codec, const OutputPicture& picture) {
  constexpr uint8_t kDotsPerInch = 1;
  const PictureFormat& format = picture.rows.format();
  codec.image_width = format.width;
  codec.image_height = format.height;
  codec.input_components = static_cast<int>(format.channels());
  codec.in_color_space = format.space == ColorSpace::kGrey   ? JCS_GRAYSCALE
                         : format.space == ColorSpace::kCmyk ? JCS_CMYK
                                                             : JCS_RGB;
  // The defaults depend on in_color_space, which is therefore set before. They would also
  // overwrite the settings below if they came after them.
  jpeg_set_defaults(&codec);
  jpeg_set_quality(&codec, 10 * picture.parameters.jpegQuality, FALSE);
  codec.dct_method = JDCT_IFAST;
  codec.write_JFIF_header = TRUE;
  codec.density_unit = kDotsPerInch;
  // The fields have 16 bits. A resolution that gives no number of pixels ends up as 1.
  codec.X_density = codec.Y_density =
      static_cast<uint16_t>(std::clamp(toPixels(picture.parameters.resolution).value_or(0), 1U, uint32_t{UINT16_MAX}));
}

}  // namespace

std::vector<uint8_t> photoshopBlockWith(ByteSpan iptc) {
  constexpr uint16_t kIptcResource = 0x0404;
  constexpr std::string_view kName = "Caption";
  ByteWriter block(ByteOrder::kBig);
  // The length byte and the seven letters make eight bytes, so the name needs no padding of its
  // own.
  block.text("8BIM").u16(kIptcResource).u8(kName.size()).text(kName);
  // The size leaves out the byte that alignTo may add: five bytes of IPTC are stated as 5 and take
  // 6.
  block.u32(static_cast<uint32_t>(iptc.size())).bytes(iptc).alignTo(2);
  return block.take();
}

bool WriteJPEG(const OutputPicture& picture, Inks inks, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  Markers markers;
  if (!picture.iptc.empty()) addPhotoshopMarkers(markers, photoshopBlockWith(picture.iptc));
  addProfileMarkers(markers, picture.profile);

  const JpegWriteProc write = [stream](ByteSpan piece) { return streams::write(stream, piece); };
  pixels::JpegOutput output(write);
  media::JpegCompressor codec;
  // The buffer and the markers live outside the lambda, which itself holds nothing with a
  // destructor if an error leaves it midway.
  std::vector<uint8_t> buffer(format.rowBytes());
  const bool inverts = inks == Inks::kInverted && format.space == ColorSpace::kCmyk;
  return codec.create(output) && codec.run([&] {
    setUp(*codec.get(), picture);
    jpeg_start_compress(codec.get(), TRUE);
    for (const Marker& marker : markers) {
      jpeg_write_marker(codec.get(), marker.code, marker.data.data(), static_cast<unsigned>(marker.data.size()));
    }
    for (uint32_t y = 0; y < format.height; ++y) {
      if (!picture.rows.readRow(y, buffer.data())) media::JpegCompressor::abandon(codec.get());
      if (inverts) pixels::invert(buffer);
      JSAMPROW row = buffer.data();
      jpeg_write_scanlines(codec.get(), &row, 1);
    }
    jpeg_finish_compress(codec.get());
  }) && SUCCEEDED(stream->flush());
}

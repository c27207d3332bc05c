/*
 * Reads PNG files through libpng. Opening reads everything up to the pixels and fills in the
 * description, orientation and colour profile. Each decode starts a new session at the beginning
 * of the source, has libpng convert the samples to 8 bits, and passes rows to the sink. Reading
 * calls go through run(), which turns a libpng error into false. Plain files stream row by row,
 * while interlaced ones need the whole image in memory.
 */
#include "platform/media/codecs/png_guard.h"
#include "platform/media/importers/decoding_room.h"
#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"

namespace media {
namespace {

/// Deflate cannot shrink data further, so a file that is smaller than this allows is a lie.
constexpr uint64_t kBestCompression = 1032;

/// A reader that has read everything up to the pixels.
class PngSession : public PngReadGuard {
 public:
  explicit PngSession(ByteSource& source) : source_(source) {
    require(run([&] {
      // Libpng keeps this pointer and hands it back to read(), so the session must stay where it
      // is.
      png_set_read_fn(png(), this, read);
      png_read_info(png(), info());
    }));
  }

 private:
  static void read(png_structp png, png_bytep buffer, size_t count) {
    auto& self = *static_cast<PngSession*>(png_get_io_ptr(png));
    // png_error() does not return, so the position moves only after a full read and the enclosing
    // run() fails.
    if (self.source_.readAt(self.position_, {buffer, count}) != count) png_error(png, "cut off");
    self.position_ += count;
  }

  ByteSource& source_;
  uint64_t position_ = 0;
};

class PngImporter final : public Importer {
 public:
  explicit PngImporter(ByteSource& source) : source_(source) {
    const PngSession session(source);
    png_structp png = session.png();
    png_infop header = session.info();
    const int type = png_get_color_type(png, header);
    info_.format = ImageFormat::kPng;
    info_.size = {png_get_image_width(png, header), png_get_image_height(png, header)};
    info_.bitsPerSample = png_get_bit_depth(png, header);
    // A tRNS chunk adds transparency to a colour type that has no alpha channel.
    info_.hasAlpha = (type & PNG_COLOR_MASK_ALPHA) || png_get_valid(png, header, PNG_INFO_tRNS);
    if (type == PNG_COLOR_TYPE_PALETTE) info_.model = ColorModel::kPalette;
    // The palette type includes the colour bit, so its model is not overwritten here.
    if (!(type & PNG_COLOR_MASK_COLOR)) {
      info_.model = info_.bitsPerSample == 1 ? ColorModel::kBlackAndWhite : ColorModel::kGrey;
    }
    info_.horizontalResolution = fromPixelsPerMetre(png_get_x_pixels_per_meter(png, header));
    info_.verticalResolution = fromPixelsPerMetre(png_get_y_pixels_per_meter(png, header));

    png_bytep exif = nullptr;
    png_uint_32 length = 0;
    if (png_get_eXIf_1(png, header, &length, &exif)) {
      info_.orientation = readExifLayout({exif, length}).orientation;
    }
    png_charp name = nullptr;
    int compression = 0;
    png_bytep profile = nullptr;
    // The profile belongs to the session, which ends with this constructor, so it is copied.
    if (png_get_iCCP(png, header, &name, &compression, &profile, &length)) profile_.assign(profile, profile + length);
  }

  void decode(RowSink& sink) override {
    constexpr RowLayout kLayoutByChannels[] = {RowLayout::kGrey, RowLayout::kGreyAlpha, RowLayout::kRgb,
                                               RowLayout::kRgba};
    PngSession session(source_);
    png_structp png = session.png();
    int passes = 1;
    require(session.run([&] {
      // Turns palettes into RGB, widens small grey samples to 8 bits and makes tRNS an alpha
      // channel.
      png_set_expand(png);
      png_set_scale_16(png);
      passes = png_set_interlace_handling(png);
      // Applies the conversions, so the channel count and row size may be asked for only after
      // this.
      png_read_update_info(png, session.info());
    }));
    // One to four channels are left, so 3 channels pick index 2, kRgb.
    sink.begin(info_.size, kLayoutByChannels[png_get_channels(png, session.info()) - 1]);
    const size_t rowBytes = png_get_rowbytes(png, session.info());
    if (passes > 1) return decodeInterlaced(session, passes, rowBytes, sink);

    std::vector<uint8_t> row(rowBytes);
    for (uint32_t y = 0; y < info_.size.height; ++y) {
      // Rows before the damage are kept; the sink makes up for the others.
      if (!session.run([&] { png_read_row(png, row.data(), nullptr); })) break;
      sink.write(row.data());
    }
  }

 private:
  void decodeInterlaced(PngSession& session, int passes, size_t rowBytes, RowSink& sink) const {
    const size_t height = info_.size.height;
    // 100,000,000 pixels of 8 bits need a file of at least 96,900 bytes. Only one channel is
    // counted, which makes the limit lenient.
    require(info_.size.area() * info_.bitsPerSample / 8 <= source_.size() * kBestCompression);
    require(rowBytes * height <= kMaxBlockBytes, Status::kTooLarge);
    const DecodingRoom room(rowBytes * height);
    std::vector<uint8_t> image(rowBytes * height);
    // Each pass adds its pixels to the rows left by the earlier ones, so the same memory is used
    // throughout. An error in any pass gives up the whole picture.
    require(session.run([&] {
      for (int pass = 0; pass < passes; ++pass) {
        for (size_t y = 0; y < height; ++y) {
          png_read_row(session.png(), &image[y * rowBytes], nullptr);
        }
      }
    }));
    for (size_t y = 0; y < height; ++y) sink.write(&image[y * rowBytes]);
  }

  ByteSource& source_;
};

}  // namespace

std::unique_ptr<Importer> openPng(ByteSource& source, const FileHead& head) {
  return startsWith(head, "\x89PNG\r\n\x1A\n") ? std::make_unique<PngImporter>(source) : nullptr;
}

}  // namespace media

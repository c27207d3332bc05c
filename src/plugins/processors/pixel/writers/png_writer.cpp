#include <png.h>

#include "base/values/stream_access.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

/// Owns the library's structures, and keeps its long jumps inside run(), so that they never cross a destructor.
class PngWriteGuard {
 public:
  PngWriteGuard()
      : png_(png_create_write_struct(
            PNG_LIBPNG_VER_STRING, nullptr, [](png_structp png, png_const_charp) { png_longjmp(png, 1); },
            [](png_structp, png_const_charp) {})),
        info_(png_create_info_struct(png_)) {}
  PngWriteGuard(const PngWriteGuard&) = delete;
  PngWriteGuard& operator=(const PngWriteGuard&) = delete;
  ~PngWriteGuard() { png_destroy_write_struct(&png_, &info_); }

  /// False after a fatal error. While it is inside the library, `calls` must hold nothing that has a destructor.
  template <class Calls>
  [[nodiscard]] [[gnu::noinline]] bool run(Calls&& calls) {
    if (!info_ || setjmp(png_jmpbuf(png_)) != 0) return false;
    calls(png_, info_);
    return true;
  }

 private:
  png_structp png_;
  png_infop info_;
};

void writeTo(png_structp png, png_bytep data, size_t size) {
  if (!streams::write(static_cast<IDataStream*>(png_get_io_ptr(png)), {data, size})) png_error(png, "");
}

void writeHeader(png_structp png, png_infop info, const OutputPicture& picture) {
  const PictureFormat& format = picture.rows.format();
  png_set_IHDR(png, info, format.width, format.height, 8,
               format.space == ColorSpace::kRgb ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_GRAY,
               picture.parameters.interlace ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
               PNG_FILTER_TYPE_DEFAULT);
  const uint32_t perMetre = toPixels(picture.parameters.resolution * 100 / kCentimetresPerInch).value_or(0);
  if (perMetre > 0) png_set_pHYs(png, info, perMetre, perMetre, PNG_RESOLUTION_METER);
  if (!picture.profile.empty()) {
    // The library finds fault with the most common profile of all, which would end the writing.
    png_set_benign_errors(png, 1);
    png_set_iCCP(png, info, "ICCProfile", PNG_COMPRESSION_TYPE_BASE, picture.profile.data(),
                 static_cast<png_uint_32>(picture.profile.size()));
  }
  png_write_info(png, info);
}

}  // namespace

bool WritePNG(const OutputPicture& picture, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  if (format.space == ColorSpace::kCmyk) return false;
  std::vector<uint8_t> row(format.rowBytes());
  PngWriteGuard guard;
  return guard.run([&](png_structp png, png_infop info) {
    png_set_write_fn(png, stream, writeTo, [](png_structp) {});
    writeHeader(png, info, picture);
    for (int pass = png_set_interlace_handling(png); pass > 0; --pass) {
      for (uint32_t y = 0; y < format.height; ++y) {
        if (!picture.rows.readRow(y, row.data())) png_error(png, "");
        png_write_row(png, row.data());
      }
    }
    png_write_end(png, info);
  }) && SUCCEEDED(stream->flush());
}

// Reads one still image: JPEG, PNG, TIFF, GIF, BMP, Photoshop, Targa, SGI or PICT, recognised by
// its content. An object serves one thread at a time; any number of them may work at once.
#pragma once

#include <memory>
#include <vector>

#include "platform/media/byte_source.h"
#include "platform/media/picture.h"
#include "platform/media/status.h"

namespace media {

class Importer;

enum class ImageFormat { kJpeg, kPng, kTiff, kGif, kBmp, kPhotoshop, kTarga, kSgi, kPict };
enum class ColorModel { kBlackAndWhite, kGrey, kPalette, kRgb, kCmyk, kLab };

inline constexpr double kDefaultResolution = 72;

struct ImageInfo {
  ImageFormat format = ImageFormat::kJpeg;
  /// The size and the resolutions (pixels per inch) are those of the upright picture.
  Size size;
  double horizontalResolution = kDefaultResolution;
  double verticalResolution = kDefaultResolution;
  ColorModel model = ColorModel::kRgb;
  uint32_t bitsPerSample = 8;
  bool hasAlpha = false;
  /// What draw() does to the stored rows.
  Orientation orientation = Orientation::kUpright;

  bool isGrey() const { return model == ColorModel::kBlackAndWhite || model == ColorModel::kGrey; }
};

class StillImage {
 public:
  /// Reads the header only. The source must outlive the image.
  static Result<StillImage> open(ByteSource& source);

  StillImage(StillImage&&) noexcept;
  StillImage& operator=(StillImage&&) noexcept;
  ~StillImage();

  /// Of the selected page.
  const ImageInfo& info() const { return info_; }

  /// The pages of a TIFF file, except for reduced copies and masks; the frames of a GIF; the flattened picture and the
  /// layers of a Photoshop file. 1 for other formats.
  uint32_t pageCount();
  /// The first page is 0, and selected at first. After a failure the old one stays selected.
  Status selectPage(uint32_t page);

  /// Of a file that is cut off, these draw what there is. From now on they fail for it.
  void requireWholePicture() { isWholeRequired_ = true; }

  /// The embedded ICC profile, or nothing.
  std::vector<uint8_t> iccProfile();

  /// The first frame, or the selected page, at exactly fitInside(info().size, box): upright, over white, with one
  /// channel when info().isGrey(). CMYK and Lab become sRGB. A small box saves time and memory; the default is full
  /// size.
  Result<Picture> draw(Size box = {});
  /// The same, but RGB and grey are matched to sRGB by their profile too.
  Result<Picture> drawMatched(Size box = {});
  /// The same, but CMYK and Lab (a and b offset by 128) stay as they are, which is what their profiles describe.
  Result<Picture> drawForProfile(Size box = {});

 private:
  StillImage(std::unique_ptr<Importer> importer, const ImageInfo& info);
  Result<Picture> decode(Size box, uint32_t channels, bool keepLab = false);

  std::unique_ptr<Importer> importer_;
  ImageInfo info_;
  uint32_t page_ = 0;
  bool isWholeRequired_ = false;
};

}  // namespace media

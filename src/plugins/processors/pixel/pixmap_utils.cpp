/*
 * Turns the rows of one picture into a new picture file. WritePixmapToStream checks the sizes
 * first, then load crops, colour-matches and converts the source row by row into a WorkingPicture.
 * That pixmap is turned, flipped, scaled and filtered in place, and FinishedRows hands its rows to
 * the writer of the chosen format. The order matters: the target size is compared with the picture
 * as it lies after the turn, and the filter works on the scaled pixels. The first step that fails
 * ends the job with false.
 */
#include "plugins/processors/pixel/pixmap_utils.h"

#include <cmath>

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "platform/media/color_matching.h"
#include "plugins/processors/pixel/writers/writers.h"

namespace {

struct Size {
  uint32_t width = 0;
  uint32_t height = 0;

  void swapSides() { std::swap(width, height); }
  bool operator==(const Size&) const = default;
};

/// A picture in memory that is being worked on. Its rows are those of PictureRows, also at depth 32.
class WorkingPicture {
 public:
  // Both pointers refer to one pixmap, so what is done through operations_ shows in pixmap_. The
  // size is recorded here because setRow and resample rely on it.
  bool create(ColorSpace space, Size size) {
    space_ = space;
    size_ = size;
    return SUCCEEDED(componentsFactory()->newPixmap(pixmap_.out())) &&
           (operations_ = pixmap_.as<IPixmapOperations>()) &&
           SUCCEEDED(operations_->setFormat(depthOf(space), size.width, size.height));
  }

  // The rectangle excludes its right and bottom edges, so row y reaches from y to y + 1. The row
  // has to hold the packed bytes of a full width at the picture's depth, as load allocates it.
  bool setRow(uint32_t y, const std::vector<uint8_t>& row) {
    return SUCCEEDED(operations_->setPixels(depthOf(space_), size_.width, 1, static_cast<uint32_t>(row.size()),
                                            row.data(), 0, y, size_.width, y + 1));
  }

  // An odd number of quarters exchanges width and height. The size is swapped before the rotation,
  // so after a failure it no longer fits the pixels and the picture has to be dropped. Only S_OK
  // counts as done, not other success codes.
  bool turn(int32_t quarters) {
    if (quarters % 2 != 0) size_.swapSides();
    return quarters == 0 || operations_->rotate(quarters) == S_OK;
  }

  bool flip(bool horizontally, bool vertically) {
    return !(horizontally || vertically) || pixmap_.as<IPixmapOperations2>()->flip(horizontally, vertically) == S_OK;
  }

  /// A picture that shrinks one way and grows the other is scaled in two steps.
  bool scale(Size target) {
    // The height changes first: from 100 x 100 to 200 x 50 the picture passes through 100 x 50.
    // Each step then only grows or only shrinks.
    const bool grows = target.width > size_.width || target.height > size_.height;
    const bool shrinks = target.width < size_.width || target.height < size_.height;
    if (grows && shrinks && !resample({size_.width, target.height})) return false;
    return resample(target);
  }

  bool filter(const PixelFilterParams& filter) { return SUCCEEDED(pixmap_.as<IPixmapOperations3>()->filter(&filter)); }

  Size size() const { return size_; }
  ColorSpace space() const { return space_; }
  IPixmap* pixmap() const { return pixmap_; }

 private:
  // Setting another size on a pixmap that already holds pixels resamples them. An equal size
  // returns at once, so scale may call this without checking.
  bool resample(Size target) {
    if (target == size_) return true;
    size_ = target;
    return SUCCEEDED(operations_->setFormat(depthOf(space_), target.width, target.height)) ||
           reportError(Error::kOutOfMemory);
  }

  CInterfacePtr<IPixmap> pixmap_;
  CInterfacePtr<IPixmapOperations> operations_;
  ColorSpace space_ = ColorSpace::kRgb;
  Size size_;
};

// Lets the writers read the finished picture through the same interface as a source. Size and
// colour space are copied on construction, so it must be made after the last turn or scaling.
class FinishedRows final : public PictureRows {
 public:
  explicit FinishedRows(const WorkingPicture& picture)
      : PictureRows({picture.size().width, picture.size().height, picture.space()}), pixmap_(picture.pixmap()) {}

  bool read(uint32_t left, uint32_t width, uint32_t y, uint8_t* row) override {
    // The byte count is that of the width asked for, not of the whole picture, and the caller's
    // row needs room for as much.
    const auto bytes = static_cast<uint32_t>(packedRowBytes(format().depth(), width));
    return SUCCEEDED(pixmap_->getPixels(left, y, left + width, y + 1, bytes, row));
  }

 private:
  const CInterfacePtr<IPixmap> pixmap_;
};

// Names the formats without CMYK, so a format added later counts as taking it until it is listed
// here.
bool takesInk(OutputFormat format) {
  return format != OutputFormat::kBmp && format != OutputFormat::kPng && format != OutputFormat::kPcx;
}

bool takesProfile(OutputFormat format) {
  return format == OutputFormat::kJpeg || format == OutputFormat::kTiff || format == OutputFormat::kPng;
}

/// The colour space of the new file.
ColorSpace targetSpace(ColorSpace source, const CParameters& parameters) {
  using enum ColorSpace;
  // The exclusions run in an order that lets one fallback meet the next: with Lab and RGB both
  // excluded, a Lab target becomes RGB and then grey.
  ColorSpace target = parameters.colorSpace == kKeep ? source : parameters.colorSpace;
  if (target == kLab && (parameters.excludedSpaces & excluded_space::kLab)) target = kRgb;
  if (target == kCmyk && (parameters.excludedSpaces & excluded_space::kCmyk)) target = kRgb;
  if (target == kRgb && (parameters.excludedSpaces & excluded_space::kRgb)) target = kGrey;
  // No writer makes line art or Lab.
  if (target != kRgb && target != kGrey && target != kCmyk) target = source == kLineArt ? kGrey : source;
  return target == kCmyk && !takesInk(parameters.format) ? kRgb : target;
}

struct Crop {
  uint32_t left;
  uint32_t top;
  Size size;
};

std::optional<Crop> cropOf(const PictureFormat& source, const CParameters& parameters) {
  const auto left = toPixels(parameters.cropLeft);
  const auto top = toPixels(parameters.cropTop);
  const auto right = toPixels(parameters.cropRight);
  const auto bottom = toPixels(parameters.cropBottom);
  // At least one pixel must remain each way: of 100 columns, crops of 60 and 39 pass and leave 1,
  // while 60 and 40 fail. The subtractions below therefore cannot wrap around.
  if (!left || !top || !right || !bottom || uint64_t{*left} + *right >= source.width ||
      uint64_t{*top} + *bottom >= source.height) {
    fail(PixelError::kBadParameters, parameters.toText());
    return std::nullopt;
  }
  return Crop{*left, *top, {source.width - *left - *right, source.height - *top - *bottom}};
}

/// A profile that the new file will lack has to be applied. Null where nothing would change.
std::shared_ptr<const media::ColorTransform> matchingOf(PictureRows& source) {
  // Null means that load converts the samples directly: there is no profile, no transform can be
  // made from it, or the transform would keep the colours.
  const std::vector<uint8_t> profile = source.profile();
  if (profile.empty()) return nullptr;
  auto transform = media::ColorTransform::toStandard(profile, media::spaceOfSamples(source.format().channels()));
  return transform && !transform->keepsColors() ? transform : nullptr;
}

/// Inks stay what they are in a file of inks.
bool load(PictureRows& source, const Crop& crop, ColorSpace space, bool keepsProfile, WorkingPicture& picture) {
  const ColorSpace sourceSpace = source.format().space;
  // CMYK that stays CMYK passes unmatched even into a format that takes no profile, such as PDF.
  const bool keepsInks = space == sourceSpace && space == ColorSpace::kCmyk;
  const auto matching = keepsProfile || keepsInks ? nullptr : matchingOf(source);
  // Matching delivers RGB, so the conversion then starts from RGB and not from the source's space.
  const auto conversion = CColorConvert::between(matching ? ColorSpace::kRgb : sourceSpace, space);
  if (!conversion || !picture.create(space, crop.size)) return false;
  const uint32_t width = crop.size.width;
  std::vector<uint8_t> read(packedRowBytes(depthOf(sourceSpace), width));
  std::vector<uint8_t> matched(matching ? packedRowBytes(depthOf(ColorSpace::kRgb), width) : 0);
  std::vector<uint8_t> converted(packedRowBytes(depthOf(space), width));
  // Only the cropped part is read, and one row at a time, so the source is never held in memory as
  // a whole.
  for (uint32_t y = 0; y < crop.size.height; ++y) {
    if (!source.read(crop.left, width, crop.top + y, read.data())) return false;
    if (matching) matching->translate(read.data(), matched.data(), width);
    conversion->convertRow(matching ? matched.data() : read.data(), converted.data(), width);
    if (!picture.setRow(y, converted)) return false;
  }
  return true;
}

// The remainder of a negative number is negative in C++, hence the added 360: -90 becomes 270 and
// gives 3. Angles between quarters round down, so 100 gives 1.
int32_t quarterTurns(int32_t degrees) { return (degrees % 360 + 360) % 360 / 90; }

/// The largest size of the picture's proportions that fits into the box.
Size fitted(Size picture, Size box, bool mayGrow) {
  // Cutting the box to the picture's own size keeps both ratios at 1 or below.
  if (!mayGrow) box = {std::min(box.width, picture.width), std::min(box.height, picture.height)};
  const double across = double(box.width) / picture.width;
  const double down = double(box.height) / picture.height;
  // Keeps one pixel of very flat pictures: 1000 x 1 in a box of 100 x 100 becomes 100 x 1, not 100
  // x 0.
  const auto side = [](uint32_t length, double ratio) { return std::max(toPixels(length * ratio).value_or(0), 1U); };
  // The smaller ratio decides, and its side takes the box's length exactly. A picture of 400 x 300
  // in a box of 200 x 200 has ratios 0.5 and 0.67 and becomes 200 x 150.
  if (across > down) return {side(picture.width, down), box.height};
  return {box.width, side(picture.height, across)};
}

std::optional<PixelFilterParams> filterOf(const CParameters& parameters) {
  // Both tables are indexed by enum values, so their order must follow the enums. kNone returns
  // before either is read.
  constexpr PixelFilterKind kKinds[] = {
      {}, PixelFilterKind::kDiscBlur, PixelFilterKind::kGaussianBlur, PixelFilterKind::kSharpen};
  constexpr double kInchesPerSize[] = {0.01, 0.02, 0.05};
  constexpr double kAmount = 0.5;
  if (parameters.filter == PictureFilter::kNone) return std::nullopt;
  // Inches times dots per inch give pixels, so the effect covers the same length on paper at any
  // resolution. At 300 dots per inch the first size gives 3 pixels for kBlur and 6 for the others.
  const double radius = parameters.resolution * kInchesPerSize[static_cast<int>(parameters.filterSize)];
  return PixelFilterParams{kKinds[static_cast<int>(parameters.filter)],
                           parameters.filter == PictureFilter::kBlur ? radius : 2 * radius, kAmount};
}

bool write(const OutputPicture& picture, IDataStream* stream) {
  switch (picture.parameters.format) {
    case OutputFormat::kJpeg:
      return WriteJPEG(picture, Inks::kInverted, stream);
    case OutputFormat::kTiff:
      return WriteTIFF(picture, stream);
    case OutputFormat::kBmp:
      return WriteBMP(picture, stream);
    case OutputFormat::kPdf:
      return WritePDF(picture, stream);
    case OutputFormat::kScitex:
      return WriteSCT(picture, stream);
    case OutputFormat::kPng:
      return WritePNG(picture, stream);
    case OutputFormat::kPcx:
      return WritePCX(picture, stream);
    case OutputFormat::kGif:
      break;
  }
  return false;
}

}  // namespace

std::optional<uint32_t> toPixels(double value) {
  // 2.5 becomes 3, and -0.5 becomes 0. NaN fails both comparisons and gives nothing. The range is
  // tested before the cast because converting a double that does not fit is undefined.
  const double rounded = std::floor(value + 0.5);
  return rounded >= 0 && rounded <= INT32_MAX ? std::optional(static_cast<uint32_t>(rounded)) : std::nullopt;
}

bool WritePixmapToStream(PictureRows& source, const CParameters& parameters, ByteSpan iptc, IDataStream* stream) {
  const auto width = toPixels(parameters.width);
  const auto height = toPixels(parameters.height);
  // Sizes are tested after rounding, so 0.4 is refused like 0, before any pixel is read.
  if (parameters.format == OutputFormat::kGif || !width || !height || *width == 0 || *height == 0) {
    return fail(PixelError::kBadParameters, parameters.toText());
  }
  const auto crop = cropOf(source.format(), parameters);
  const ColorSpace space = targetSpace(source.format().space, parameters);
  // A profile describes samples of one colour space, so it goes into the file only if that space
  // stays. Otherwise load applies it, except to inks that are kept.
  const bool keepsProfile = space == source.format().space && takesProfile(parameters.format);
  WorkingPicture picture;
  if (!crop || !load(source, *crop, space, keepsProfile, picture)) return false;

  const int32_t quarters = quarterTurns(parameters.rotation);
  Size target{*width, *height};
  // The requested size is meant for the picture before it is turned: 300 x 200 with a quarter turn
  // becomes a target of 200 x 300.
  if (quarters % 2 != 0) target.swapSides();
  if (!picture.turn(quarters) || !picture.flip(parameters.flipHorizontally, parameters.flipVertically)) return false;
  if (parameters.isBox) target = fitted(picture.size(), target, parameters.enlarge);

  // In a PDF file the page does the enlarging.
  const bool shrinks = target.width < picture.size().width || target.height < picture.size().height;
  // A picture of 1000 x 1000 for a PDF of 2000 x 2000 keeps its pixels, and the writer still
  // receives the full target size below.
  if ((shrinks || parameters.format != OutputFormat::kPdf) && !picture.scale(target)) return false;
  if (const auto filter = filterOf(parameters); filter && !picture.filter(*filter)) return false;

  const std::vector<uint8_t> profile = keepsProfile ? source.profile() : std::vector<uint8_t>();
  FinishedRows rows(picture);
  return write({rows, parameters, iptc, profile, double(target.width), double(target.height)}, stream);
}

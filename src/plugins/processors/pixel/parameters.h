// What a pixel conversion is to do. Between components it travels as a text of pairs such as "Scale=1000 Format=JPEG".
#pragma once

#include <cstdint>
#include <optional>

#include "base/text/cxstring.h"

enum class PixelError : int32_t {
  kBadParameters = 101,
  kNotConverted = 103,
  kLacksPages = 104,
  kOnlyPreview = 105,
  kOnlyStill = 106,
};

enum class SizeUnit : uint8_t {
  kPercent = 0,
  kInches = 1,
  kCentimetres = 2,
  kPixels = 3,
  kPicas = 4,
  /// Of the size on paper, so the pixels change with the resolution.
  kPercentOfPaper = 5,
};

inline constexpr double kCentimetresPerInch = 2.54;
inline constexpr double kPicasPerInch = 6;

enum class ResolutionMode : uint8_t { kPercent = 0, kPerInch = 1, kPerCentimetre = 2 };
enum class PictureFilter : uint8_t { kNone, kBlur, kGauss, kSharp };
enum class FilterSize : uint8_t { kSmall, kMedium, kLarge };
enum class OutputFormat : uint8_t { kJpeg, kTiff, kBmp, kPdf, kScitex, kPng, kPcx, kGif };
enum class Compression : uint8_t { kNone, kFlate, kRunLength, kJpeg };

/// These numbers, and those above, also name the colour spaces of pictures that carry a profile.
enum class ColorSpace : uint8_t {
  kKeep = 0,
  kYCbCr = 4,
  kRgb = 6,
  kGrey = 7,
  kCmyk = 10,
  kCmy = 11,
  kLab = 12,
  kYuv = 13,
  kYiq = 14,
  kLineArt = 15,
};

/// The colour spaces that must not come out.
namespace excluded_space {
inline constexpr uint8_t kGrey = 0x02;
inline constexpr uint8_t kRgb = 0x04;
inline constexpr uint8_t kCmyk = 0x08;
inline constexpr uint8_t kLab = 0x10;
}  // namespace excluded_space

struct CParameters {
  static constexpr int32_t kBestQuality = 10;

  /// Pairs with an unknown key are skipped. Nothing, with the error reported, when any value is wrong.
  static std::optional<CParameters> read(const CXString& text);
  CXString toText() const;

  SizeUnit cropUnit = SizeUnit::kPercent;
  double cropLeft = 0;
  double cropTop = 0;
  double cropRight = 0;
  double cropBottom = 0;

  SizeUnit widthUnit = SizeUnit::kPercent;
  double width = 100;
  SizeUnit heightUnit = SizeUnit::kPercent;
  double height = 100;
  /// Width and height are a box to fit into.
  bool isBox = false;
  /// Whether the picture may grow to fill the box.
  bool enlarge = true;

  ResolutionMode resolutionMode = ResolutionMode::kPercent;
  /// A percentage of the source's resolution, or dots per inch.
  double resolution = 100;
  /// Above 1, replaces the source's own resolution.
  double sourceResolution = 0;

  PictureFilter filter = PictureFilter::kNone;
  FilterSize filterSize = FilterSize::kMedium;
  bool flipHorizontally = false;
  bool flipVertically = false;
  int32_t rotation = 0;  ///< In degrees, clockwise.

  OutputFormat format = OutputFormat::kJpeg;
  int32_t jpegQuality = kBestQuality;
  Compression compression = Compression::kNone;
  ColorSpace colorSpace = ColorSpace::kKeep;
  uint8_t excludedSpaces = 0;
  bool storeIptc = true;
  bool interlace = false;
  /// Take the picture in its own colour space, with its profile.
  bool keepProfile = true;
};

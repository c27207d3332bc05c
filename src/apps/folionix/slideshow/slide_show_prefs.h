// The settings of a slide show, which are kept in the user's preferences. Plain values.
#pragma once

#include "base/text/cxstring.h"
#include "framework/graphics/rgb_color.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/com/four_cc.h"
#include "platform/media/movie_writer.h"

namespace slideshow {

enum class MovieSize : int32_t { kScreen = 1, kGiven = 2 };
/// Any other value leaves pictures as they are.
enum class Scaling : int32_t { kShrink = 1, kFit = 2 };
enum class Compression : int32_t { kNone = 1, kJpeg = 2, kCustom = 3 };
enum class Transitions : int32_t { kNone = 1, kRandom = 2, kCustom = 3 };
enum class Justification : int32_t { kCenter = 1, kLeft = 2, kRight = 3 };

enum CaptionStyle : uint8_t {
  kBold = 1,
  kItalic = 2,
  kUnderline = 4,
  kOutline = 8,
  kShadow = 16,
  kCondensed = 32,
  kExtended = 64
};

enum CaptionFlag : uint32_t {
  kNoAutoScale = 0x2,
  kClipToBox = 0x4,
  kOnBackground = 0x8,
  kScrollIn = 0x20,
  kScrollOut = 0x40,
  kScrollSideways = 0x80,
  kScrollReverse = 0x100,
  kDropShadow = 0x1000,
  kAntiAliased = 0x2000,
};

inline constexpr int16_t kDesktopFont = 3;
inline constexpr int32_t kLongestSlideSeconds = 3600;
inline constexpr int32_t kSmallestSide = 16;
inline constexpr int32_t kLargestSide = 8192;
inline constexpr int32_t kMostCaptionLines = 20;

/// Stored byte for byte, which is why its truth values are numbers.
struct Settings {
  int32_t seconds = 5;
  int32_t loop = false;
  MovieSize movieSize = MovieSize::kGiven;
  int32_t width = 640;
  int32_t height = 480;
  Scaling scaling = Scaling::kFit;
  Compression compression = Compression::kJpeg;
  Transitions transitions = Transitions::kNone;
  int32_t useSoundField = true;
  int32_t useSoundFile = false;
  GUID soundField = record_field_uid::kAnnotation;
  ZT_RGBColor background{0xC0C0, 0xC0C0, 0xC0C0};
  int16_t reserved1 = 0;
  int32_t useCaption = true;
  GUID captionField = record_field_uid::kRecordName;
  int16_t fontNumber = kDesktopFont;
  uint8_t fontStyle = 0;
  uint8_t reserved2 = 0;
  int16_t fontSize = 12;
  ZT_RGBColor textColor{0xFFFF, 0xFFFF, 0};
  uint32_t captionFlags = kAntiAliased | kOnBackground | kClipToBox | kNoAutoScale;
  int32_t captionLines = 1;
  Justification justification = Justification::kCenter;
};
static_assert(sizeof(Settings) == 108);

struct CustomCompression {
  media::VideoCodec codec = media::VideoCodec::kH264;
  int32_t quality = 80;
};

}  // namespace slideshow

struct CSlideShowPrefs {
  /// What is missing, or stored with another size, gets its default.
  void Load();
  bool Save() const;

  slideshow::Settings settings;
  slideshow::CustomCompression compressionSettings;
  /// The code of one of `slideshow::effects()`.
  FourCC effectSettings = "dslv"_fcc;
  /// Empty when none was chosen.
  CXString soundFilePath;
};

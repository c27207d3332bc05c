// Converts pixels that come with an ICC profile to sRGB, and finds the colours that a printer cannot reproduce.
// Any thread may call anything here. The transforms that were used last are kept, as making one takes a while.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/media/picture.h"

namespace media {

using ProfileBytes = std::span<const uint8_t>;

/// One byte a sample. In kGrey 0 is black, in kCmyk 0 is no ink, and in kLab a and b are offset by 128.
enum class SampleSpace { kGrey, kRgb, kCmyk, kLab };

constexpr size_t samplesPerPixel(SampleSpace space) {
  return space == SampleSpace::kGrey ? 1 : space == SampleSpace::kCmyk ? 4 : 3;
}

/// Three samples may also be Lab.
constexpr SampleSpace spaceOfSamples(size_t perPixel) {
  return perPixel == 1 ? SampleSpace::kGrey : perPixel == 4 ? SampleSpace::kCmyk : SampleSpace::kRgb;
}

class ColorTransform {
 public:
  /// Both answer null when a profile is damaged or describes another space.
  static std::shared_ptr<const ColorTransform> toStandard(ProfileBytes profile, SampleSpace space);
  static std::shared_ptr<const ColorTransform> toPrinter(ProfileBytes profile, SampleSpace space, ProfileBytes printer);

  struct Native;
  ColorTransform(std::unique_ptr<Native> native, std::optional<SampleSpace> toStandardFrom);
  ~ColorTransform();

  /// For a transform to the standard space: whether colours come out as they went in, give or take what nobody sees.
  bool keepsColors() const { return keepsColors_; }
  /// For a transform to the standard space: writes red, green and blue of each pixel.
  void translate(const uint8_t* samples, uint8_t* rgb, size_t pixels) const;
  /// For a transform to a printer: writes one byte a pixel, which is 0 for a colour that can be printed.
  void checkGamut(const uint8_t* samples, uint8_t* outside, size_t pixels) const;

 private:
  bool findsColorsKept(SampleSpace space) const;

  const std::unique_ptr<Native> native_;
  const bool keepsColors_;
};

/// Brings grey, RGB or CMYK to the standard space. Without a profile for it, only inks change.
void matchColors(Picture& picture, ProfileBytes profile);

bool isProfileFor(ProfileBytes profile, SampleSpace space);

/// The descriptions of the printer profiles of the user and then of the system.
std::vector<std::u16string> printerProfiles();

/// The file of the printer profile with that description, among the user's profiles and then the system's.
std::optional<std::string> findPrinterProfile(std::u16string_view description);

}  // namespace media

/*
 * Turns a pixmap with an ICC profile into an RGB image for the screen, and can paint over the
 * colours a printer cannot reproduce. Both entry points first read format and profile through
 * formatOf, which refuses what cannot be converted. The samples are then fetched and translated in
 * bands of rows, so that the source is never held whole in memory, while the result is.
 */
#include "apps/folionix/preview/preview_color.h"

#include <algorithm>

#include "apps/folionix/preview/preview_texts.h"
#include "base/error/error.h"
#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/media/color_matching.h"
#include "platform/system/file.h"

using media::ColorTransform;
using media::SampleSpace;

namespace {

constexpr size_t kBandBytes = 900'000;
constexpr size_t kMostBandRows = 256;
constexpr size_t kRgbBytes = 3;

struct Format {
  uint32_t width = 0;
  uint32_t height = 0;
  SampleSpace space = SampleSpace::kRgb;
  std::vector<uint8_t> profile;
};

std::optional<SampleSpace> sampleSpaceOf(IccColorSpace space) {
  switch (space) {
    case IccColorSpace::kLab:
      return SampleSpace::kLab;
    case IccColorSpace::kRgb:
      return SampleSpace::kRgb;
    case IccColorSpace::kGrey:
      return SampleSpace::kGrey;
    case IccColorSpace::kCmyk:
      return SampleSpace::kCmyk;
  }
  return std::nullopt;
}

std::optional<Format> formatOf(IICCPixmap* pixmap) {
  Format format;
  uint32_t depth = 0;
  IccColorSpace kind{};
  if (!pixmap || FAILED(pixmap->getFormat(&depth, &format.width, &format.height, &kind))) return std::nullopt;
  const auto space = sampleSpaceOf(kind);
  // Takes only 8 bits a sample, so an RGB pixmap must report a depth of 24. A width of zero is
  // refused because the bytes of a row are a divisor later.
  if (!space || depth != 8 * samplesPerPixel(*space) || format.width == 0) return std::nullopt;
  format.space = *space;
  return SUCCEEDED(pixmap->getProfile(&format.profile)) ? std::optional(std::move(format)) : std::nullopt;
}

/// The bytes of the profile, or none.
std::vector<uint8_t> FindPrinterProfile(const CXString& description) {
  const auto path = media::findPrinterProfile(description.view());
  const std::string bytes = path ? platform::readFile(*path).value_or("") : "";
  return {bytes.begin(), bytes.end()};
}

void MarkOutOfGamut(const ColorTransform& printer, const uint8_t* samples, uint8_t* rgb, size_t pixels,
                    gui::Color alarm) {
  std::vector<uint8_t> outside(pixels);
  // Checks the original samples, not the RGB values, which have already been converted for the
  // screen.
  printer.checkGamut(samples, outside.data(), pixels);
  for (size_t pixel = 0; pixel < pixels; ++pixel) {
    if (outside[pixel]) std::ranges::copy(std::array{alarm.red, alarm.green, alarm.blue}, rgb + pixel * kRgbBytes);
  }
}

}  // namespace

bool CanMatchPixmap(IICCPixmap* pixmap) {
  const auto format = formatOf(pixmap);
  return format && media::isProfileFor(format->profile, format->space);
}

gui::Image MatchPixmap(IICCPixmap* pixmap, const PreviewColorSettings& settings) {
  const auto format = formatOf(pixmap);
  const auto screen = format ? ColorTransform::toStandard(format->profile, format->space) : nullptr;
  if (!screen) {
    reportError(PreviewError::kColorMatchingFailed);
    return {};
  }
  // Stays null outside the gamut alarm mode, and the bands are then only translated.
  const auto printer =
      settings.displayMode == tPreviewDisplay::kGamutAlarm
          ? ColorTransform::toPrinter(format->profile, format->space, FindPrinterProfile(settings.printerProfile))
          : nullptr;

  const size_t width = format->width;
  const size_t stride = width * samplesPerPixel(format->space);
  // RGB rows of 1000 pixels take 3000 bytes, so 300 would fit and the limit makes it 256. A row
  // longer than kBandBytes still gets a band of its own.
  const auto bandRows = static_cast<uint32_t>(std::clamp<size_t>(kBandBytes / stride, 1, kMostBandRows));
  std::vector<uint8_t> band(stride * bandRows);
  std::vector<uint8_t> rgb(width * format->height * kRgbBytes);
  for (uint32_t top = 0; top < format->height; top += bandRows) {
    // The last band may be shorter: 600 rows in bands of 256 leave 88, and only those are
    // translated.
    const PixelRect rows{0, top, format->width, std::min(top + bandRows, format->height)};
    // Gives up the whole image, so a caller does not get one that is filled only in part.
    if (FAILED(pixmap->getSamples(rows, static_cast<uint32_t>(band.size()), band.data()))) return {};
    uint8_t* const matched = &rgb[top * width * kRgbBytes];
    screen->translate(band.data(), matched, width * rows.height());
    if (printer) MarkOutOfGamut(*printer, band.data(), matched, width * rows.height(), settings.alarmColor);
  }
  return gui::Image::fromPixels({static_cast<int32_t>(width), static_cast<int32_t>(format->height)},
                                gui::PixelLayout::kRgb24, rgb, width * kRgbBytes);
}

#include "base/pixels/color_conversion.h"

#include <algorithm>
#include <cmath>

#include "platform/media/ink_colors.h"

namespace {

using Rgb = media::ColorLattice::Rgb;

constexpr int kCells = media::ColorLattice::kCells;

/// CIE Lab under D50, to the sRGB primaries with the gamma that shows middle grey as 93.
Rgb sampleLab(int lightness, int a, int b) {
  constexpr double kGamma = 1.678;
  constexpr double kFromXyz[3][3] = {{3.1339, -1.6169, -0.4906}, {-0.9788, 1.9161, 0.0335}, {0.0719, -0.2290, 1.4052}};
  // Two corners that lie far outside any gamut have fixed colours.
  if (lightness + a + b == 0) return {0, 68, 126};
  if (lightness + a + b == 3 * kCells) return {255, 32, 0};

  const auto linear = [](double f) { return f > 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841; };
  const double f = (lightness * 100.0 / kCells + 16) / 116;
  const double x = 0.9642 * linear(f + (a * kCells - 128) / 500.0);
  const double y = linear(f);
  const double z = 0.8252 * linear(f - (b * kCells - 128) / 200.0);
  Rgb result;
  for (size_t c = 0; c < result.size(); ++c) {
    const double light = std::clamp(kFromXyz[c][0] * x + kFromXyz[c][1] * y + kFromXyz[c][2] * z, 0.0, 1.0);
    result[c] = static_cast<uint8_t>(std::lround(255 * std::pow(light, 1 / kGamma)));
  }
  return result;
}

}  // namespace

HRESULT colorConvertPixelToRGB(ColorPixelType type, const uint8_t* source, uint8_t* rgb) {
  if (type == ColorPixelType::kCmyk) {
    // Without black too, a little light is lost here.
    const bool isDimmed = source[3] == 0;
    std::ranges::transform(media::inksToRgb(source), rgb,
                           [=](uint8_t value) { return static_cast<uint8_t>(value - (isDimmed && value > 0)); });
  } else if (type == ColorPixelType::kLab) {
    static const media::ColorLattice lab(sampleLab);
    std::ranges::copy(lab.convert(source), rgb);
  }
  return S_OK;
}

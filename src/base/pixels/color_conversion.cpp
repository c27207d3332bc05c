#include "base/pixels/color_conversion.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Rgb = std::array<uint8_t, 3>;

constexpr int kCells = 16;
constexpr int kPoints = kCells + 1;

/// A conversion sampled at 17 points on each of three axes.
class Lattice {
 public:
  explicit Lattice(Rgb (*sample)(int, int, int)) {
    for (int i = 0; i < std::ssize(points_); ++i)
      points_[i] = sample(i / (kPoints * kPoints), i / kPoints % kPoints, i % kPoints);
  }

  Rgb convert(const uint8_t* pixel) const {
    const Rgb* corner = &points_[(pixel[0] / kCells * kPoints + pixel[1] / kCells) * kPoints + pixel[2] / kCells];
    const auto edge = [&](const Rgb* start) { return mix(start[0], start[1], pixel[2] % kCells); };
    const auto face = [&](const Rgb* start) { return mix(edge(start), edge(start + kPoints), pixel[1] % kCells); };
    return mix(face(corner), face(corner + kPoints * kPoints), pixel[0] % kCells);
  }

 private:
  /// Each share is rounded down by itself.
  static Rgb mix(const Rgb& low, const Rgb& high, unsigned fraction) {
    Rgb result;
    for (size_t c = 0; c < result.size(); ++c)
      result[c] = static_cast<uint8_t>(low[c] * (kCells - fraction) / kCells + high[c] * fraction / kCells);
    return result;
  }

  std::array<Rgb, kPoints * kPoints * kPoints> points_;
};

/// Halftone dots overlap by chance, so each solid colour covers the product of its inks' shares.
Rgb sampleInks(int cyan, int magenta, int yellow) {
  // Indexed by the bits cyan, magenta and yellow.
  constexpr Rgb kSolids[] = {{255, 255, 255}, {255, 236, 0}, {198, 0, 104}, {204, 20, 28},
                             {0, 160, 221},   {0, 146, 69},  {38, 34, 122}, {33, 24, 32}};
  constexpr int kWhole = kCells * kCells * kCells;
  const auto share = [](int ink, bool printed) { return printed ? ink : kCells - ink; };
  Rgb result;
  for (size_t c = 0; c < result.size(); ++c) {
    int sum = kWhole / 2;
    for (int solid = 0; solid < std::ssize(kSolids); ++solid) {
      sum += kSolids[solid][c] * share(cyan, solid & 4) * share(magenta, solid & 2) * share(yellow, solid & 1);
    }
    result[c] = static_cast<uint8_t>(sum / kWhole);
  }
  return result;
}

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

/// The share of light, in 256ths, that black ink lets through: an all but straight line.
unsigned blackCurve(uint8_t black) { return 255 - black + (black == 1 || (black >= 128 && black <= 253)); }

}  // namespace

HRESULT colorConvertPixelToRGB(ColorPixelType type, const uint8_t* source, uint8_t* rgb) {
  if (type == ColorPixelType::kCmyk) {
    static const Lattice inks(sampleInks);
    const unsigned light = blackCurve(source[3]);
    std::ranges::transform(inks.convert(source), rgb,
                           [light](uint8_t value) { return static_cast<uint8_t>(value * light >> 8); });
  } else if (type == ColorPixelType::kLab) {
    static const Lattice lab(sampleLab);
    std::ranges::copy(lab.convert(source), rgb);
  }
  return S_OK;
}

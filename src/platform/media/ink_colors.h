// What inks look like on paper, for pictures that don't say it by a profile.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace media {

/// A conversion sampled at 17 points on each of three axes.
class ColorLattice {
 public:
  using Rgb = std::array<uint8_t, 3>;
  static constexpr int kCells = 16;

  explicit ColorLattice(Rgb (*sample)(int, int, int)) {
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
  static constexpr int kPoints = kCells + 1;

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
inline ColorLattice::Rgb sampleInks(int cyan, int magenta, int yellow) {
  // Indexed by the bits cyan, magenta and yellow.
  using Rgb = ColorLattice::Rgb;
  constexpr Rgb kSolids[] = {{255, 255, 255}, {255, 236, 0}, {198, 0, 104}, {204, 20, 28},
                             {0, 160, 221},   {0, 146, 69},  {38, 34, 122}, {33, 24, 32}};
  constexpr int kCells = ColorLattice::kCells;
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

/// Takes four bytes, in which 0 is no ink. The light that black lets through, in 256ths, is an all but straight line.
inline ColorLattice::Rgb inksToRgb(const uint8_t* inks) {
  static const ColorLattice solids(sampleInks);
  const uint8_t black = inks[3];
  const unsigned light = 255 - black + (black <= 1 || (black >= 128 && black <= 253));
  ColorLattice::Rgb rgb = solids.convert(inks);
  for (uint8_t& value : rgb) value = static_cast<uint8_t>(value * light >> 8);
  return rgb;
}

}  // namespace media

// Which colours a picture has: the Haar transform of its histogram over hue, saturation and brightness.
#include <cmath>

#include "descriptors/family.h"

using namespace descriptors;

namespace {

constexpr int32_t kCount = ScalableColorDescriptor::kCoefficientCount;
constexpr int32_t kHues = 16, kLevels = 4;
constexpr int32_t kGrid = 64;
/// What all bins add up to, and so the greatest magnitude of a coefficient.
constexpr double kScale = 31;
// Widths of the magnitudes alone; each coefficient takes one more bit for its sign.
constexpr int32_t kCoarseCount = 16, kCoarseBits = 8, kFineBits = 2;

int32_t binOf(const Color& color) {
  const auto [low, high] = std::minmax({color.red, color.green, color.blue});
  // The hue as an angle from -pi to pi, with red at 0.
  const double angle =
      std::atan2(std::sqrt(3.0) * (color.green - color.blue), 2 * color.red - color.green - color.blue);
  const auto level = [](double share, int32_t count) {
    return std::min(static_cast<int32_t>(share * count), count - 1);
  };
  // Four times acos(0) is a full turn, so the share runs from 0 to 1 and red falls into hue 8. A
  // share of exactly 1 is held in the last bin by level.
  const int32_t hue = level(angle / (4 * std::acos(0.0)) + 0.5, kHues);
  // Black has no saturation to compute, and the test avoids a division by zero.
  const int32_t saturation = level(high > 0 ? (high - low) / high : 0, kLevels);
  // Pure red has hue 8, saturation 3 and brightness 3, which makes bin (8 * 4 + 3) * 4 + 3 = 143.
  return (hue * kLevels + saturation) * kLevels + level(high / UINT8_MAX, kLevels);
}

struct ScalableColorCodec {
  using Descriptor = ScalableColorDescriptor;
  static constexpr int32_t kMark = 'S', kMarkBits = 8;

  static int32_t magnitudeBits(int32_t index) { return index < kCoarseCount ? kCoarseBits : kFineBits; }

  // Accepts only a descriptor with the full count and no discarded bit planes.
  bool lend(Descriptor& descriptor) {
    descriptor.coefficients = values.data();
    return descriptor.coefficientCount == kCount && descriptor.discardedBitPlanes == 0;
  }

  void extract(const DescriptorImage& image) {
    std::array<double, kCount> bins{};
    for (int32_t cell = 0; cell < kGrid * kGrid; ++cell) {
      bins[binOf(cellColor(image, kGrid, cell % kGrid, cell / kGrid))] += kScale / (kGrid * kGrid);
    }
    // Each round stores the differences of neighbouring bins in the upper half of what is left and
    // keeps their sums for the next round. Summing in place works because bins[i] is written only
    // after it has been read. The sums stay unrounded, so rounding errors do not build up.
    for (int32_t half = kCount / 2; half > 0; half /= 2) {
      for (int32_t i = 0; i < half; ++i) {
        values[half + i] = static_cast<int32_t>(std::lround(bins[2 * i] - bins[2 * i + 1]));
        bins[i] = bins[2 * i] + bins[2 * i + 1];
      }
    }
    values[0] = static_cast<int32_t>(std::lround(bins[0]));
  }

  void encode(Bits& bits) const {
    for (int32_t i = 0; i < kCount; ++i) {
      bits.write(values[i] < 0, 1);
      // Magnitudes too large for the field are clamped: -5 in a two-bit field comes back as -3.
      bits.write(std::abs(values[i]), magnitudeBits(i));
    }
  }

  void decode(Bits& bits) {
    for (int32_t i = 0; i < kCount; ++i) {
      const int32_t sign = bits.read(1) ? -1 : 1;
      values[i] = sign * bits.read(magnitudeBits(i));
    }
  }

  std::array<int32_t, kCount> values;
};

}  // namespace

// The codec belongs to the thread, so extracting and encoding one picture must happen on the same
// thread.
DESCRIPTOR_FAMILY(scla_, ScalableColorCodec)

// Where the colours of a picture lie: the first cosine coefficients of a grid of 8 by 8 mean colours.
#include <cmath>
#include <numbers>

#include "descriptors/family.h"

using namespace descriptors;

namespace {

constexpr int32_t kGrid = 8;
constexpr int32_t kMeanBits = 6, kWaveBits = 5;
// The middle of the five-bit range, 16, stands for a coefficient of zero; smaller numbers are
// negative ones.
constexpr int32_t kNoWave = 1 << (kWaveBits - 1);
constexpr double kLevelsPerStep = 4;
constexpr double kNeutralChroma = 128;

using Plane = std::array<double, kGrid * kGrid>;

/// Horizontal and vertical frequency, in zigzag order.
constexpr std::pair<int, int> kFrequencies[] = {{0, 0}, {1, 0}, {0, 1}, {0, 2}, {1, 1}, {2, 0}};

// Correlates the plane with a product of two cosine waves. Number 0 has flat waves, so it is the
// plain mean: 200 becomes step 50. The others are shifted by kNoWave and clamped to 0 to 31, so
// -20 steps are stored as 0.
int32_t coefficient(const Plane& plane, int32_t number) {
  const auto wave = [](int32_t cell, int32_t frequency) {
    // Samples the wave at the middle of each cell.
    return std::cos((2 * cell + 1) * frequency * std::numbers::pi / (2 * kGrid));
  };
  const auto [across, down] = kFrequencies[number];
  double sum = 0;
  for (int32_t cell = 0; cell < kGrid * kGrid; ++cell) {
    sum += plane[cell] * wave(cell % kGrid, across) * wave(cell / kGrid, down);
  }
  const auto steps = static_cast<int32_t>(sum / (kGrid * kGrid) / kLevelsPerStep);
  return number == 0 ? steps : std::clamp(kNoWave + steps, 0, 2 * kNoWave - 1);
}

struct ColorLayoutCodec {
  using Descriptor = ColorLayoutDescriptor;
  static constexpr int32_t kMark = 1, kMarkBits = 2;
  // One array holds all three channels, brightness first, then cb, then cr.
  static constexpr int32_t kCb = Descriptor::kLumaCount, kCr = kCb + Descriptor::kChromaCount;

  // The first number of each channel is its mean and gets the wider field.
  static int32_t widthOf(size_t index) { return index == 0 || index == kCb || index == kCr ? kMeanBits : kWaveBits; }

  // Points the descriptor at this codec's own array, so later results show up there without
  // copying. The pointers are set even when the counts do not match and the call fails.
  bool lend(Descriptor& descriptor) {
    descriptor.y = values.data();
    descriptor.cb = &values[kCb];
    descriptor.cr = &values[kCr];
    return descriptor.lumaCount == Descriptor::kLumaCount && descriptor.chromaCount == Descriptor::kChromaCount;
  }

  void extract(const DescriptorImage& image) {
    Plane y, cb, cr;
    for (int32_t cell = 0; cell < kGrid * kGrid; ++cell) {
      const Color color = cellColor(image, kGrid, cell % kGrid, cell / kGrid);
      y[cell] = color.luma();
      // Grey gives the neutral 128; pure blue gives about 255.4, which still fits six bits as step
      // 63.
      cb[cell] = kNeutralChroma + 0.564 * (color.blue - y[cell]);
      cr[cell] = kNeutralChroma + 0.713 * (color.red - y[cell]);
    }
    for (int32_t i = 0; i < Descriptor::kLumaCount; ++i) values[i] = coefficient(y, i);
    for (int32_t i = 0; i < Descriptor::kChromaCount; ++i) {
      values[kCb + i] = coefficient(cb, i);
      values[kCr + i] = coefficient(cr, i);
    }
  }

  void encode(Bits& bits) const {
    for (size_t i = 0; i < values.size(); ++i) bits.write(values[i], widthOf(i));
  }

  void decode(Bits& bits) {
    // Order and widths have to match encode, since nothing in the bits separates the values.
    for (size_t i = 0; i < values.size(); ++i) values[i] = bits.read(widthOf(i));
  }

  std::array<int32_t, kCr + Descriptor::kChromaCount> values;
};

}  // namespace

DESCRIPTOR_FAMILY(cla_, ColorLayoutCodec)

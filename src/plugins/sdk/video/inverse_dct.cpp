/*
 * Turns 64 frequency coefficients into 64 samples by adding up weighted patterns. The weights are
 * integers scaled by 10000, computed once at the first call of InverseDct and kept for later ones.
 * Each non-zero coefficient adds its own row of weights to all sums, which are scaled back at the
 * end, so sparse blocks cost little.
 */
#include "plugins/sdk/video/inverse_dct.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int32_t kScale = 10000;

using Weights = std::array<std::array<int16_t, kBlockSamples>, kBlockSamples>;

/// What each coefficient adds to each sample.
Weights makeWeights() {
  std::array<std::array<double, kBlockSide>, kBlockSide> wave{};
  for (size_t place = 0; place < kBlockSide; ++place) {
    for (size_t frequency = 0; frequency < kBlockSide; ++frequency) {
      const double angle = static_cast<double>((2 * place + 1) * frequency) * std::numbers::pi / (2 * kBlockSide);
      wave[place][frequency] = frequency == 0 ? std::numbers::sqrt2 / 2 : std::cos(angle);
    }
  }
  Weights weights{};
  for (size_t from = 0; from < kBlockSamples; ++from) {
    for (size_t to = 0; to < kBlockSamples; ++to) {
      // The mean has 0.5 * 10000 / 4 = 1250, an eighth after scaling. No weight exceeds 2500 in
      // size, so int16_t is enough.
      const double weight =
          wave[to / kBlockSide][from / kBlockSide] * wave[to % kBlockSide][from % kBlockSide] * kScale / 4;
      // The nudge keeps 1250, the weight of the mean, from becoming 1249.
      weights[from][to] = static_cast<int16_t>(weight + std::copysign(1e-6, weight));
    }
  }
  return weights;
}

}  // namespace

constexpr std::array<uint8_t, kBlockSamples> kZigZag = {0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,
                                                        12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6,  7,  14, 21, 28,
                                                        35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51,
                                                        58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

DctBlock InverseDct(const DctBlock& coefficients) {
  static const Weights weights = makeWeights();
  std::array<int32_t, kBlockSamples> sums{};
  for (size_t from = 0; from < kBlockSamples; ++from) {
    const int32_t coefficient = coefficients[from];
    if (coefficient == 0) continue;
    // With coefficients from -2048 to 2047, as readBlock makes them, a sum stays below 64 * 2048 *
    // 2500 = 327,680,000 and fits 32 bits. Much larger input could overflow.
    for (size_t to = 0; to < kBlockSamples; ++to) sums[to] += coefficient * weights[from][to];
  }
  DctBlock samples;
  for (size_t to = 0; to < kBlockSamples; ++to) samples[to] = static_cast<int16_t>(sums[to] / kScale);
  return samples;
}

// How much of each of 4 by 4 parts of a picture is covered by edges of five directions.
#include <cmath>
#include <numbers>
#include <optional>

#include "descriptors/family.h"

using namespace descriptors;

namespace {

// Four parts of eight blocks make 32 blocks along each side.
constexpr int32_t kParts = 4, kBlocksPerPart = 8, kBlocks = kParts * kBlocksPerPart;
constexpr int32_t kBinBits = 3;
constexpr double kBinStep = 0.08;
constexpr double kWeakestEdge = 11;

/// Vertical, horizontal, the two diagonals, or no direction: judged by the block's four quarters.
std::optional<int32_t> edgeTypeOf(const DescriptorImage& image, int32_t column, int32_t row) {
  // Quarters are cells of a grid twice as fine: block column 5 covers the quarter columns 10 and
  // 11.
  const auto quarter = [&](int x, int y) { return cellColor(image, 2 * kBlocks, 2 * column + x, 2 * row + y).luma(); };
  const double a = quarter(0, 0), b = quarter(1, 0), c = quarter(0, 1), d = quarter(1, 1);
  // The order here gives the edge type its number. With a and c at 100 and b and d at 50 the
  // strengths are 100, 0, 70.7, 70.7 and 0, so the type is 0.
  const std::array strengths{std::abs(a - b + c - d), std::abs(a + b - c - d), std::numbers::sqrt2 * std::abs(a - d),
                             std::numbers::sqrt2 * std::abs(b - c), 2 * std::abs(a - b - c + d)};
  const auto strongest = std::ranges::max_element(strengths);
  // Too weak in every direction: the block counts for no bin.
  if (*strongest < kWeakestEdge) return std::nullopt;
  return static_cast<int32_t>(strongest - strengths.begin());
}

struct EdgeHistogramCodec {
  using Descriptor = EdgeHistogramDescriptor;
  static constexpr int32_t kMark = 'E', kMarkBits = 8;

  bool lend(Descriptor& descriptor) {
    descriptor.bins = values.data();
    return true;
  }

  void extract(const DescriptorImage& image) {
    // The bins are added to below, so those of the previous picture must go first.
    values = {};
    for (int32_t row = 0; row < kBlocks; ++row) {
      for (int32_t column = 0; column < kBlocks; ++column) {
        // Row 9 and column 17 belong to part 1 * 4 + 2 = 6.
        const int32_t part = row / kBlocksPerPart * kParts + column / kBlocksPerPart;
        if (const auto type = edgeTypeOf(image, column, row)) {
          // Each block adds 1/64, so the bins of one part sum to at most 1.
          values[part * Descriptor::kEdgeTypes + *type] += 1.0 / (kBlocksPerPart * kBlocksPerPart);
        }
      }
    }
  }

  void encode(Bits& bits) const {
    // A share of 0.5 becomes step 6 and decodes as 0.48. Shares above 0.56 end up as 7, the
    // largest step.
    for (const double bin : values) bits.write(static_cast<int32_t>(std::lround(bin / kBinStep)), kBinBits);
  }

  void decode(Bits& bits) {
    for (double& bin : values) bin = bits.read(kBinBits) * kBinStep;
  }

  std::array<double, Descriptor::kSubImages * Descriptor::kEdgeTypes> values;
};

}  // namespace

DESCRIPTOR_FAMILY(edg_, EdgeHistogramCodec)

#include <cmath>
#include <numeric>

#include "base/error/error.h"
#include "base/pixels/pixel_rows.h"
#include "base/pixels/pixel_transforms.h"

namespace {

constexpr double kSmallestRadius = 0.5;
constexpr double kRadiusRounding = 0.499;
/// The kernel of a larger radius would take gigabytes.
constexpr double kLargestRadius = 4096;
constexpr double kNegligibleWeight = 0.0001;
constexpr double kMidTone = 128;

/// A square of weights that sum to 1, reaching `reach` pixels from its centre.
struct Kernel {
  int64_t reach = 0;
  std::vector<double> weights;

  int64_t side() const { return 2 * reach + 1; }
};

double discWeight(double squaredDistance, double radius) {
  return std::clamp(radius + 0.5 - std::sqrt(squaredDistance), 0.0, 1.0);
}

/// A polynomial close to e^(-v/2), with the radius at 3.12 standard deviations.
double gaussianWeight(double squaredDistance, double radius) {
  if (squaredDistance > radius * radius) return 0;
  const double v = 9.7344 * squaredDistance / (radius * radius);
  return 0.996432 + v * (-0.46915 + v * (0.091882 + v * (-0.008357 + v * 0.000287)));
}

void divide(std::vector<double>& weights, double divisor) {
  for (double& weight : weights) weight /= divisor;
}

/// Nothing when the amount leaves weights that sum to 0.
std::optional<Kernel> makeKernel(const PixelFilterParams& params, int64_t reach) {
  const auto weightAt = params.kind == PixelFilterKind::kDiscBlur ? discWeight : gaussianWeight;
  std::vector<double> weights;
  for (int64_t y = -reach; y <= reach; ++y) {
    for (int64_t x = -reach; x <= reach; ++x) weights.push_back(weightAt(double(x * x + y * y), params.radius));
  }
  divide(weights, std::accumulate(weights.begin(), weights.end(), 0.0));
  double& centre = weights[weights.size() / 2];
  if (params.kind == PixelFilterKind::kSharpen) {
    const double sum = 1 + params.amount * centre - params.amount;
    if (!std::isnormal(sum)) return std::nullopt;
    for (double& weight : weights) weight *= -params.amount;
    centre = 1;
    divide(weights, sum);
  }
  return Kernel{reach, std::move(weights)};
}

/// Mirrors at both ends without repeating the edge, as often as it takes.
int64_t reflect(int64_t index, int64_t count) {
  if (count == 1) return 0;
  const int64_t period = 2 * (count - 1);
  index = std::abs(index) % period;
  return index < count ? index : period - index;
}

/// Copies of the source rows that the kernel still needs, each widened by reflection.
class RowWindow {
 public:
  RowWindow(const PixelMap& map, const Kernel& kernel)
      : map_(map), reach_(kernel.reach), rows_(std::min<int64_t>(kernel.side(), map.height)) {}

  /// Must be called for each row before that row of the map is overwritten.
  void centreOn(int32_t y) {
    const size_t channels = map_.depth / 8;
    for (; loaded_ < map_.height && loaded_ <= y + reach_; ++loaded_) {
      std::vector<uint8_t>& copy = rows_[loaded_ % rows_.size()];
      copy.resize((map_.width + 2 * reach_) * channels);
      uint8_t* out = copy.data();
      for (int64_t x = -reach_; x < map_.width + reach_; ++x) {
        const int64_t column = x >= 0 && x < map_.width ? x : reflect(x, map_.width);
        out = std::copy_n(map_.row(loaded_) + column * channels, channels, out);
      }
    }
  }

  const uint8_t* row(int64_t y) const { return rows_[reflect(y, map_.height) % rows_.size()].data(); }

 private:
  const PixelMap& map_;
  int64_t reach_;
  std::vector<std::vector<uint8_t>> rows_;
  int32_t loaded_ = 0;
};

bool convolve(PixelMap& map, const Kernel& kernel) {
  const size_t channels = map.depth / 8;
  RowWindow window(map, kernel);
  std::vector<double> sums(map.width * channels);
  for (int32_t y = 0; y < map.height; ++y) {
    window.centreOn(y);
    std::ranges::fill(sums, kMidTone + 0.5);
    for (int64_t tap = 0; tap < std::ssize(kernel.weights); ++tap) {
      const double weight = kernel.weights[tap];
      if (std::abs(weight) <= (channels > 1 ? kNegligibleWeight : 0)) continue;
      const uint8_t* in = window.row(y + tap / kernel.side() - kernel.reach) + tap % kernel.side() * channels;
      for (size_t at = 0; at < sums.size(); ++at) sums[at] += weight * (in[at] - kMidTone);
    }
    std::ranges::transform(sums, map.row(y), [](double sum) { return uint8_t(std::clamp(sum, 0.0, 255.0)); });
  }
  return true;
}

}  // namespace

bool upmFilterPixelMap(PixelMap& map, const PixelFilterParams& params) {
  using enum PixelFilterKind;
  if (!map.pixels || std::isnan(params.radius)) return false;
  if (params.radius < kSmallestRadius) return true;
  const double reach = std::floor(params.radius + kRadiusRounding);
  if (reach == 0 || (params.kind != kDiscBlur && params.kind != kGaussianBlur && params.kind != kSharpen)) return false;
  if (std::max(map.width, map.height) < 2 * reach + 1 || map.byteCount() == 0) return true;
  if (reach > kLargestRadius) return fail(Error::kOutOfMemory);

  const std::optional<Kernel> kernel = makeKernel(params, static_cast<int64_t>(reach));
  if (!kernel) return false;
  const auto apply = [&](PixelMap& target) { return convolve(target, *kernel); };
  // Only where a byte is a channel can bytes be averaged.
  return map.depth >= 24 || map.isGrey8() ? apply(map) : pixels::changeAsRgb(map, apply);
}

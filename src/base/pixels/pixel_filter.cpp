#include <cmath>
#include <future>
#include <map>
#include <numeric>
#include <span>
#include <thread>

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

using Row = std::vector<uint8_t>;

/// A copy of the row, widened by reflection so that the kernel fits everywhere.
Row widenedRow(const PixelMap& map, int32_t y, int64_t reach) {
  const size_t channels = map.depth / 8;
  Row copy((map.width + 2 * reach) * channels);
  uint8_t* out = copy.data();
  for (int64_t x = -reach; x < map.width + reach; ++x) {
    const int64_t column = x >= 0 && x < map.width ? x : reflect(x, map.width);
    out = std::copy_n(map.row(y) + column * channels, channels, out);
  }
  return copy;
}

/// Rows that several threads need, from before any of them is overwritten.
using SharedRows = std::map<int32_t, Row>;

struct Band {
  int32_t first;
  int32_t end;
};

/// Copies of the source rows that the kernel still needs.
class RowWindow {
 public:
  RowWindow(const PixelMap& map, const SharedRows& shared, int64_t reach, int32_t first)
      : map_(map),
        shared_(shared),
        reach_(reach),
        rows_(std::min<int64_t>(2 * reach + 1, map.height)),
        loaded_(static_cast<int32_t>(std::max<int64_t>(first - reach, 0))) {}

  /// Must be called for each row before that row of the map is overwritten.
  void centreOn(int32_t y) {
    for (; loaded_ < map_.height && loaded_ <= y + reach_; ++loaded_) {
      const auto known = shared_.find(loaded_);
      rows_[loaded_ % rows_.size()] = known == shared_.end() ? widenedRow(map_, loaded_, reach_) : known->second;
    }
  }

  const uint8_t* row(int64_t y) const { return rows_[reflect(y, map_.height) % rows_.size()].data(); }

 private:
  const PixelMap& map_;
  const SharedRows& shared_;
  const int64_t reach_;
  std::vector<Row> rows_;
  int32_t loaded_;
};

/// Kernels are the same in all four directions, so the pixels that share a weight are added up first.
void convolveBand(const PixelMap& map, const Kernel& kernel, const SharedRows& shared, Band band) {
  const size_t channels = map.depth / 8;
  const int64_t reach = kernel.reach;
  RowWindow window(map, shared, reach, band.first);
  std::vector<double> sums(map.width * channels);
  std::vector<double> columns((map.width + 2 * reach) * channels);
  for (int32_t y = band.first; y < band.end; ++y) {
    window.centreOn(y);
    std::ranges::fill(sums, kMidTone + 0.5);
    for (int64_t dy = 0; dy <= reach; ++dy) {
      const double* const weights = &kernel.weights[(reach + dy) * kernel.side() + reach];
      const uint8_t* const above = window.row(y - dy);
      const uint8_t* const below = window.row(y + dy);
      const double factor = dy == 0 ? 0.5 : 1;
      for (size_t at = 0; at < columns.size(); ++at) columns[at] = factor * (above[at] + below[at] - 2 * kMidTone);
      for (int64_t dx = 0; dx <= reach; ++dx) {
        const double weight = dx == 0 ? weights[dx] / 2 : weights[dx];
        if (std::abs(weights[dx]) <= (channels > 1 ? kNegligibleWeight : 0)) continue;
        const double* const left = &columns[(reach - dx) * channels];
        const double* const right = &columns[(reach + dx) * channels];
        for (size_t at = 0; at < sums.size(); ++at) sums[at] += weight * (left[at] + right[at]);
      }
    }
    std::ranges::transform(sums, map.row(y), [](double sum) { return uint8_t(std::clamp(sum, 0.0, 255.0)); });
  }
}

/// One for each processor, if there is enough to do.
std::vector<Band> bandsOf(const PixelMap& map, const Kernel& kernel) {
  constexpr int64_t kWorthAThread = 10'000'000;
  const int64_t work = std::ssize(kernel.weights) * map.width * map.height;
  const int64_t most = std::min<int64_t>(std::max(std::thread::hardware_concurrency(), 1U), map.height);
  const int64_t count = std::clamp<int64_t>(work / kWorthAThread, 1, most);
  std::vector<Band> bands;
  for (int64_t index = 0; index < count; ++index) {
    bands.push_back({int32_t(index * map.height / count), int32_t((index + 1) * map.height / count)});
  }
  return bands;
}

bool convolve(PixelMap& map, const Kernel& kernel) {
  const std::vector<Band> bands = bandsOf(map, kernel);
  SharedRows shared;
  for (const Band& band : std::span(bands).subspan(1)) {
    for (int64_t y = band.first - kernel.reach; y < band.first + kernel.reach; ++y) {
      if (y >= 0 && y < map.height) shared.try_emplace(int32_t(y), widenedRow(map, int32_t(y), kernel.reach));
    }
  }
  std::vector<std::future<void>> others;
  for (const Band& band : std::span(bands).subspan(1)) {
    others.push_back(std::async(std::launch::async, [&, band] { convolveBand(map, kernel, shared, band); }));
  }
  convolveBand(map, kernel, shared, bands.front());
  for (std::future<void>& other : others) other.get();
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

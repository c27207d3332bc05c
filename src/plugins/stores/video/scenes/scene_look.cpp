#include "plugins/stores/video/scenes/scene_look.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <ranges>
#include <set>
#include <tuple>
#include <utility>

namespace {

constexpr uint32_t kSide = 8;
constexpr size_t kCells = size_t{kSide} * kSide;
/// Of the grey values, on average.
constexpr int32_t kLargestDifference = 10;
constexpr int32_t kFullLikeness = kLargestDifference * static_cast<int32_t>(kCells) + 1;
/// Between the shapes of two pictures.
constexpr double kLeastCorrelation = 0.9;
/// How many scenes of the same shapes must last as long as before, or have moved together. Single ones are often alike,
/// as all are that a telephone has taken upright, between black bars.
constexpr int32_t kFewestOfShape = 2;
/// In seconds. Scenes that have moved together differ by no more.
constexpr double kSameMove = 0.25;
constexpr int32_t kNone = -1;

double startOf(const VideoScene& scene) { return scene.timeOf(scene.first); }
double endOf(const VideoScene& scene) { return scene.timeOf(scene.last) + 1 / std::max(scene.frameRate, 1.0); }
double lengthOf(const VideoScene& scene) { return endOf(scene) - startOf(scene); }

/// 0 for scenes that show something else, and up to `kFullLikeness`.
using Likeness = int32_t (*)(const VideoScene&, const VideoScene&);

int32_t likenessOfPictures(const VideoScene& a, const VideoScene& b) {
  if (a.look.size() != kCells || b.look.size() != kCells) return 0;
  int32_t sum = 0;
  for (size_t i = 0; i < kCells; ++i) sum += std::abs(a.look[i] - b.look[i]);
  return std::max(kFullLikeness - sum, 0);
}

/// By the places of light and dark, which stay when somebody corrects the colours of a video. Nothing can be told of
/// plain surfaces.
int32_t likenessOfShapes(const VideoScene& one, const VideoScene& other) {
  const std::vector<uint8_t>& a = one.look;
  const std::vector<uint8_t>& b = other.look;
  if (a.size() != kCells || b.size() != kCells) return 0;
  constexpr int32_t kPlain = 25;
  constexpr int32_t kCount = kCells;
  int32_t sumA = 0;
  int32_t sumB = 0;
  int32_t squaresA = 0;
  int32_t squaresB = 0;
  int32_t products = 0;
  for (size_t i = 0; i < kCells; ++i) {
    sumA += a[i];
    sumB += b[i];
    squaresA += a[i] * a[i];
    squaresB += b[i] * b[i];
    products += a[i] * b[i];
  }
  const int32_t spreadA = kCount * squaresA - sumA * sumA;
  const int32_t spreadB = kCount * squaresB - sumB * sumB;
  if (std::min(spreadA, spreadB) <= kPlain * kCount * kCount) return 0;
  const double correlation = (kCount * products - sumA * sumB) / std::sqrt(static_cast<double>(spreadA) * spreadB);
  const double share = (correlation - kLeastCorrelation) / (1 - kLeastCorrelation);
  return std::max(static_cast<int32_t>(std::ceil(share * kFullLikeness)), 0);
}

/// The share of the time that both take which they have in common.
double overlapOf(const VideoScene& a, const VideoScene& b) {
  const double common = std::min(endOf(a), endOf(b)) - std::max(startOf(a), startOf(b));
  const double all = std::max(endOf(a), endOf(b)) - std::min(startOf(a), startOf(b));
  return all > 0 ? common / all : 0;
}

bool areAsLong(const VideoScene& a, const VideoScene& b) { return std::abs(lengthOf(a) - lengthOf(b)) <= kSameMove; }

class Recognition {
 public:
  Recognition(std::span<const VideoScene> present, std::span<const VideoScene> former)
      : present_(present), former_(former), matches_(present.size(), kNone), isFound_(former.size()) {
    for (size_t i = 0; i < former.size(); ++i) {
      if (!former[i].hasGone) order_.push_back(i);
    }
    std::ranges::sort(order_, {}, [this](size_t i) { return startOf(former_[i]); });
  }

  std::vector<int32_t> run() {
    findInOrder(likenessOfPictures, 0);
    findMoved(likenessOfPictures, 1);
    findInOrder(likenessOfShapes, kFewestOfShape);
    findMoved(likenessOfShapes, kFewestOfShape);
    if (isOtherVideo()) return matches_;
    const std::vector<Gap> gaps = gapsAroundFormer();
    forEachFormer([&](const VideoScene& scene) {
      return scene.hasGone ? kNone : atTimeOf(scene, gaps[static_cast<size_t>(&scene - former_.data())]);
    });
    return matches_;
  }

 private:
  /// Between two present scenes.
  struct Gap {
    int32_t before = kNone;
    int32_t behind = 0;
  };

  /// Whether nothing looks as before in a video with other cuts. One that shows all its scenes in another size, or a
  /// single scene from another frame on, has as many as before.
  bool isOtherVideo() const {
    const auto hasLook = [](const VideoScene& scene) { return !scene.look.empty(); };
    const auto lengthOf = [](std::span<const VideoScene> scenes) {
      double length = 0;
      for (const VideoScene& scene : scenes) length = std::max(length, scene.hasGone ? 0 : endOf(scene));
      return length;
    };
    const auto count = std::ranges::count(former_, false, &VideoScene::hasGone);
    return count > 1 && count != std::ssize(present_) && std::ranges::none_of(isFound_, std::identity()) &&
           std::ranges::all_of(former_, hasLook) && std::ranges::all_of(present_, hasLook) &&
           std::abs(lengthOf(present_) - lengthOf(former_)) > kSameMove;
  }

  /// For each former scene, the present ones between those that lay next to it. One that is elsewhere is another scene.
  std::vector<Gap> gapsAroundFormer() const {
    std::vector<int32_t> places(former_.size(), kNone);
    for (size_t i = 0; i < matches_.size(); ++i) {
      if (matches_[i] != kNone) places[static_cast<size_t>(matches_[i])] = static_cast<int32_t>(i);
    }
    std::vector<Gap> gaps(former_.size());
    int32_t before = kNone;
    for (const size_t i : order_) {
      gaps[i].before = before;
      if (places[i] != kNone) before = places[i];
    }
    auto behind = static_cast<int32_t>(present_.size());
    for (const size_t i : std::views::reverse(order_)) {
      gaps[i].behind = behind;
      if (places[i] != kNone) behind = places[i];
    }
    return gaps;
  }

  /// Those of which at least so many have moved together.
  void findMoved(Likeness likenessOf, int32_t fewest) {
    for (const auto& [votes, move] : commonMoves(likenessOf)) {
      if (votes < fewest) break;
      forEachFormer(
          [&](const VideoScene& scene) { return findAt(scene, startOf(scene) + move * kSameMove, likenessOf); });
    }
  }

  /// Scenes that still follow each other, so that as much as possible fits together, in looks and in lengths. At least
  /// so many must last as long as before, unless most look like one scene alone, or there are as many as before. Those
  /// of a conversation look alike by turns, and so do the parts of a video that was cut at regular intervals.
  void findInOrder(Likeness likenessOf, int32_t fewestAsLong) {
    constexpr size_t kMostPairs = size_t{1} << 26;
    enum class Step : uint8_t { kTake, kSkipPresent, kSkipFormer };
    const size_t width = present_.size();
    if (width * order_.size() > kMostPairs) return;
    std::vector<Step> steps(width * order_.size());
    std::vector<int32_t> fitting(width + 1);  // How much of the scenes so far does, for each number of present ones.
    std::vector<int32_t> likePresent(width);
    std::vector<int32_t> likeFormer(former_.size());
    for (size_t row = 0; row < order_.size(); ++row) {
      const size_t former = order_[row];
      int32_t before = 0;
      for (size_t i = 0; i < width; ++i) {
        const bool isOpen = !isFound_[former] && matches_[i] == kNone;
        int32_t own = isOpen ? likenessOf(present_[i], former_[former]) : 0;
        if (own > 0) {
          ++likePresent[i];
          ++likeFormer[former];
          if (areAsLong(present_[i], former_[former])) own += kFullLikeness;
        }
        const int32_t taken = before + own;
        before = fitting[i + 1];
        Step& step = steps[row * width + i];
        step = fitting[i] > before ? Step::kSkipPresent : Step::kSkipFormer;
        fitting[i + 1] = std::max(fitting[i], before);
        if (taken <= fitting[i + 1]) continue;
        step = Step::kTake;
        fitting[i + 1] = taken;
      }
    }
    std::vector<std::pair<size_t, size_t>> found;
    for (size_t row = order_.size(), i = width; row > 0 && i > 0;) {
      const Step step = steps[(row - 1) * width + i - 1];
      if (step != Step::kSkipPresent) --row;
      if (step != Step::kSkipFormer) --i;
      if (step == Step::kTake) found.emplace_back(i, order_[row]);
    }
    const auto isAsLong = [&](const auto& pair) { return areAsLong(present_[pair.first], former_[pair.second]); };
    const auto isOnlyOne = [&](const auto& pair) {
      return likePresent[pair.first] == 1 && likeFormer[pair.second] == 1;
    };
    const auto sure = width == order_.size() ? std::ssize(found) : std::ranges::count_if(found, isOnlyOne);
    if (std::ranges::count_if(found, isAsLong) < fewestAsLong && 2 * sure <= std::ssize(order_)) return;
    for (const auto& [place, former] : found) take(static_cast<int32_t>(place), former);
  }

  /// By how many steps of `kSameMove` scenes that are still to be found have moved. What most have in common comes
  /// first.
  std::vector<std::pair<int32_t, int32_t>> commonMoves(Likeness likenessOf) const {
    std::map<int32_t, int32_t> votes;
    for (size_t i = 0; i < present_.size(); ++i) {
      for (size_t before = 0; matches_[i] == kNone && before < former_.size(); ++before) {
        if (!isFound_[before] && likenessOf(present_[i], former_[before]) > 0) {
          ++votes[static_cast<int32_t>(std::lround((startOf(present_[i]) - startOf(former_[before])) / kSameMove))];
        }
      }
    }
    std::vector<std::pair<int32_t, int32_t>> moves;
    for (const auto& [move, count] : votes) moves.emplace_back(count, move);
    std::ranges::sort(moves, [](const auto& a, const auto& b) {
      return std::pair(-a.first, std::abs(a.second)) < std::pair(-b.first, std::abs(b.second));
    });
    return moves;
  }

  template <class Find>
  void forEachFormer(const Find& find) {
    for (size_t i = 0; i < former_.size(); ++i) {
      const int32_t place = isFound_[i] ? kNone : find(former_[i]);
      if (place != kNone) take(place, i);
    }
  }

  void take(int32_t place, size_t former) {
    matches_[static_cast<size_t>(place)] = static_cast<int32_t>(former);
    isFound_[former] = true;
  }

  /// The free scene that is the same as this one and begins at that time. In place of an answer that was cut out of an
  /// interview, another one may have come, which is hardly as long.
  int32_t findAt(const VideoScene& scene, double start, Likeness likenessOf) const {
    const auto first = std::ranges::lower_bound(present_, start - kSameMove, {}, startOf);
    for (auto each = first; each != present_.end() && startOf(*each) <= start + kSameMove; ++each) {
      const auto place = each - present_.begin();
      const bool mayBeIt = matches_[static_cast<size_t>(place)] == kNone && (!scene.hasGone || areAsLong(*each, scene));
      if (mayBeIt && likenessOf(*each, scene) > 0) return static_cast<int32_t>(place);
    }
    return kNone;
  }

  /// One that begins later than before may show another picture. But none gets longer by that.
  int32_t atTimeOf(const VideoScene& scene, const Gap& gap) const {
    const bool isSameVideo = std::ranges::count(isFound_, true) > 0;
    int32_t best = kNone;
    double largest = 0;
    for (int32_t place = gap.before + 1; place < gap.behind; ++place) {
      const auto i = static_cast<size_t>(place);
      const bool isLonger = lengthOf(present_[i]) > lengthOf(scene) + kSameMove;
      const bool isOther = isSameVideo && isLonger && !scene.look.empty() && !present_[i].look.empty();
      const double overlap = matches_[i] == kNone && !isOther ? overlapOf(present_[i], scene) : 0;
      if (overlap > largest) {
        largest = overlap;
        best = place;
      }
    }
    return best;
  }

  const std::span<const VideoScene> present_;
  const std::span<const VideoScene> former_;
  std::vector<int32_t> matches_;
  std::vector<bool> isFound_;
  /// The former scenes by their times. What had gone before has no place among the others.
  std::vector<size_t> order_;
};

}  // namespace

std::vector<uint8_t> lookOf(IPixmap* picture) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!picture || FAILED(picture->getDimensions(&depth, &width, &height)) || width < kSide || height < kSide ||
      (depth != 24 && depth != 32)) {
    return {};
  }
  const size_t pixelBytes = depth / 8;
  std::vector<uint8_t> look;
  std::vector<uint8_t> rows;
  for (uint32_t band = 0; band < kSide; ++band) {
    const uint32_t top = band * height / kSide;
    const uint32_t bottom = (band + 1) * height / kSide;
    rows.resize(pixelBytes * width * (bottom - top));
    if (FAILED(picture->getPixels(0, top, width, bottom, static_cast<uint32_t>(rows.size()), rows.data()))) return {};
    std::array<uint64_t, kSide> sums{};
    std::array<uint64_t, kSide> counts{};
    for (size_t pixel = 0; pixel < rows.size() / pixelBytes; ++pixel) {
      const size_t cell = pixel % width * kSide / width;
      const uint8_t* const color = rows.data() + pixel * pixelBytes;
      // 0.299, 0.587 and 0.114 of 256.
      sums[cell] += (color[0] * 77u + color[1] * 150u + color[2] * 29u) >> 8;
      ++counts[cell];
    }
    for (uint32_t cell = 0; cell < kSide; ++cell) look.push_back(static_cast<uint8_t>(sums[cell] / counts[cell]));
  }
  return look;
}

std::vector<int32_t> recognizeScenes(std::span<const VideoScene> present, std::span<const VideoScene> former) {
  return Recognition(present, former).run();
}

bool areUnchanged(std::span<const VideoScene> present, std::span<const VideoScene> former) {
  const auto partOf = [](const VideoScene& scene) { return std::tuple(scene.first, scene.last, scene.dataSize); };
  std::set<std::tuple<int32_t, int32_t, int32_t>> parts;
  for (const VideoScene& scene : present) parts.insert(partOf(scene));
  return std::ranges::all_of(former, [&](const VideoScene& scene) { return parts.contains(partOf(scene)); });
}

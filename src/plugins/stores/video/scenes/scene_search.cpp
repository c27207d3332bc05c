#include "plugins/stores/video/scenes/scene_search.h"

#include <algorithm>
#include <cmath>

#include "plugins/stores/video/scenes/outside_libraries.h"

namespace {

/// Feeds a shot detector, and keeps the pictures of the key frames while they pass.
class Search {
 public:
  Search(FrameSource& frames, const SceneSearch& search)
      : frames_(frames),
        search_(search),
        shots_(*findShotLibrary()),
        detector_(shots_.initialize(search.level, static_cast<int32_t>(frames.size().width),
                                    static_cast<int32_t>(frames.size().height)),
                  shots_.deinitialize) {}

  SearchResult run(std::vector<FoundScene>& scenes) {
    if (!detector_) return SearchResult::kUnreadable;
    for (int64_t frame = 0; frames_.next(); ++frame) {
      if (!search_.report(frames_.time())) return SearchResult::kCancelled;
      if (frame % search_.frameStep == 0) feed();
      lastFrame_ = numberAt(frames_.time());
    }
    if (frames_.hasReadError()) return SearchResult::kUnreadable;
    correctTimes();
    shots_.processFrame(detector_.get(), nullptr);
    keepPictures();
    for (int32_t index = 0; const ShotSceneCut* cut = cutAt(index); ++index) addScene(*cut, index, scenes);
    return SearchResult::kFound;
  }

 private:
  const ShotSceneCut* cutAt(int32_t index) const { return shots_.getSceneCutData(detector_.get(), index); }

  /// A frame goes by the number that its time gives it, so that it is found again where frames last differently long.
  int32_t numberAt(double seconds) const {
    return static_cast<int32_t>(std::clamp<double>(std::round(seconds * search_.frameRate), 0, INT32_MAX));
  }

  /// A single frame whose time lies far from those around it goes with its neighbours.
  void correctTimes() {
    if (numbers_.size() < 2) return;
    const auto middleOf = [](int32_t a, int32_t b, int32_t c) {
      return std::max(std::min(a, b), std::min(std::max(a, b), c));
    };
    for (size_t i = 1; i + 1 < numbers_.size(); ++i) {
      numbers_[i] = middleOf(numbers_[i - 1], numbers_[i], numbers_[i + 1]);
    }
    const int32_t before = numbers_[numbers_.size() - 2];
    // A picture can stand for long in front of the last one. Then the video is said to last as long.
    const double farthest = std::max(before + kLongestFrame * search_.frameRate, search_.duration * search_.frameRate);
    if (numbers_.back() < before || numbers_.back() > farthest) numbers_.back() = before + 1;
    if (lastFrame_ < numbers_.back() || lastFrame_ > farthest) lastFrame_ = numbers_.back();
  }

  void feed() {
    const std::vector<uint8_t>& luminance = frames_.luminance();
    if (luminance.empty()) return;
    numbers_.push_back(numberAt(frames_.time()));
    shots_.processFrame(detector_.get(), luminance.data());
    keepPictures();
  }

  /// A scene becomes known while its key frame is the current one.
  void keepPictures() {
    while (const ShotSceneCut* cut = cutAt(static_cast<int32_t>(pictures_.size()))) {
      const bool isCurrent = cut->key == std::ssize(numbers_) - 1;
      pictures_.push_back(isCurrent ? frames_.picture() : std::vector<uint8_t>());
    }
  }

  void addScene(const ShotSceneCut& cut, int32_t index, std::vector<FoundScene>& scenes) {
    const auto numberOf = [&](int32_t fed) { return numbers_.at(static_cast<size_t>(fed)); };
    const ShotSceneCut* const next = cutAt(index + 1);
    FoundScene scene;
    scene.first = scenes.empty() ? numberOf(cut.first) : scenes.back().last + 1;
    scene.last = std::max(next ? numberOf(next->first) - 1 : lastFrame_, scene.first);
    scene.key = std::clamp(numberOf(cut.key), scene.first, scene.last);
    scene.picture = std::move(pictures_.at(static_cast<size_t>(index)));
    scenes.push_back(std::move(scene));
  }

  FrameSource& frames_;
  const SceneSearch& search_;
  const ShotLibrary& shots_;
  const std::unique_ptr<ShotLibrary::Detector, void (*)(ShotLibrary::Detector*)> detector_;
  /// Of the frames that the detector got.
  std::vector<int32_t> numbers_;
  std::vector<std::vector<uint8_t>> pictures_;
  int32_t lastFrame_ = 0;
};

}  // namespace

SearchResult findScenes(FrameSource& frames, const SceneSearch& search, std::vector<FoundScene>& scenes) {
  return Search(frames, search).run(scenes);
}

/*
 * Looks for jumps between successive frames and turns those that last into scenes. process
 * compares a frame with the one before it, and a jump found there is followed for five frames,
 * during which no second one is looked for. If the picture has meanwhile returned to what it was,
 * the jump is dropped. A scene's end is known once the next one starts, so finish must come before
 * the last scene is read.
 */
#include "video/shots/shot_detector.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

/// The jumps that start a scene, by mode.
constexpr std::array<double, 5> kThresholds = {20, 14, 10, 7, 5};

// The mean in percent of the range: a difference of 51 in every sample gives 20.
double meanDifference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
  constexpr double kPercentOfRange = 100.0 / 255;
  uint64_t sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += static_cast<uint64_t>(std::abs(a[i] - b[i]));
  return static_cast<double>(sum) * kPercentOfRange / static_cast<double>(a.size());
}

}  // namespace

ShotDetector::ShotDetector(int32_t mode, int32_t width, int32_t height)
    : threshold_(kThresholds.at(static_cast<size_t>(mode))),
      pixels_(static_cast<size_t>(width) * static_cast<size_t>(height)) {}

void ShotDetector::process(const uint8_t* luminance) {
  Frame frame(luminance, luminance + pixels_);
  const int32_t number = count_++;
  if (number == 0) {
    // The first scene starts without a jump, so that nothing can take it back.
    jump_ = Jump{.frame = 0, .size = 0, .before = {}};
  } else {
    const double difference = meanDifference(frame, previous_);
    // Where everything moves, one frame is as different as the next.
    const double size = std::min(difference, std::abs(difference - difference_));
    difference_ = difference;
    if (jump_) {
      follow(frame);
    } else if (size >= threshold_) {
      // previous_ may be emptied here, because it is replaced below.
      jump_ = Jump{.frame = number, .size = size, .before = std::move(previous_)};
    }
  }
  previous_ = std::move(frame);
}

void ShotDetector::follow(const Frame& frame) {
  const int32_t number = count_ - 1;
  // A jump of 30 counts as undone by a frame that differs from the old picture by 15 or less. The
  // first scene has no old picture and so stays.
  if (!jump_->before.empty() && meanDifference(frame, jump_->before) <= jump_->size / 2) jump_->back = number;
  // A jump at frame 40 is decided at frame 45.
  if (number < jump_->frame + kFramesAfterJump) return;
  if (!jump_->back) startScene(jump_->frame, number);
  jump_.reset();
}

void ShotDetector::startScene(int32_t first, int32_t key) {
  if (!scenes_.empty()) scenes_.back().last = first - 1;
  scenes_.push_back({.first = first, .key = key});
}

void ShotDetector::finish() {
  if (count_ == 0) return;
  // The video ended before the jump could be decided, so its last frame becomes the key.
  if (jump_ && !jump_->back) startScene(jump_->frame, count_ - 1);
  jump_.reset();
  if (!scenes_.empty()) scenes_.back().last = count_ - 1;
}

const ShotSceneCut* ShotDetector::scene(int32_t index) const {
  return index >= 0 && index < std::ssize(scenes_) ? &scenes_[static_cast<size_t>(index)] : nullptr;
}

/*
 * Converts frame numbers into seconds and into time texts, for display and for queries.
 */
#include "plugins/stores/video/scenes/video_scene.h"

#include <algorithm>
#include <cstdio>

using enum tVideoKind;

bool VideoScene::isMpegStream() const {
  return kind == kVideoKindMpegProgram || kind == kVideoKindMpegVideo || kind == kVideoKindMpegTransport;
}

double VideoScene::timeOf(int32_t frame) const {
  constexpr double kMillisecond = 1e-3;
  const double frameLength = frameRate > 0 ? 1 / frameRate : 0;
  const int64_t index = int64_t{frame} - first;
  if (frameTimes.empty() || index < 0) return frame * frameLength;
  // Past the last known time, the rest is counted in frames of equal length. With first 100, times
  // 4000 and 4040 and a rate of 25, frame 103 shows at 4.04 + 2 * 0.04 = 4.12 seconds.
  const auto known = std::min<int64_t>(index, std::ssize(frameTimes) - 1);
  return frameTimes[static_cast<size_t>(known)] * kMillisecond + static_cast<double>(index - known) * frameLength;
}

CXString VideoScene::timeText(int32_t frame) const { return sceneTimeText(frame, frameRate, SceneTimeForm::kFrames); }

CXString VideoScene::timeRange() const { return timeText(first) + u" - " + timeText(last); }

CXString sceneTimeText(int32_t frames, double frameRate, SceneTimeForm form) {
  constexpr double kLargestRate = 1e6;
  constexpr int64_t kMinute = 60;
  // Whole frames a second, so that 29.97 counts as 30. At least 1, as it is divided by below.
  const auto rate = std::max<int64_t>(static_cast<int64_t>(std::clamp(frameRate + 0.9, 0.0, kLargestRate)), 1);
  const int64_t seconds = frames / rate;
  int64_t rest = frames % rate;
  // At a rate of 30, frame 95 is 3 seconds and 5 frames: the text ends in 03.005, or in 03.166 as
  // milliseconds.
  if (form == SceneTimeForm::kMilliseconds) rest = rest * 1000 / rate;
  char text[64];
  snprintf(text, sizeof text, "%02d:%02d:%02d.%03d", static_cast<int>(seconds / kMinute / kMinute),
           static_cast<int>(seconds / kMinute % kMinute), static_cast<int>(seconds % kMinute), static_cast<int>(rest));
  return text;
}

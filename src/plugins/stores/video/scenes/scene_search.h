// Finds the cuts of a video by decoding all of it once.
#pragma once

#include <functional>
#include <vector>

#include "plugins/stores/video/scenes/frame_source.h"

/// Frames of the video, and the picture of the key frame as JPEG, which may be empty.
struct FoundScene {
  int32_t first = 0;
  int32_t last = 0;
  int32_t key = 0;
  std::vector<uint8_t> picture;
};

/// In seconds. A single frame whose time lies further from those of its neighbours in the file may have a false one.
inline constexpr double kLongestFrame = 600;

enum class SearchResult { kFound, kCancelled, kUnreadable };

struct SceneSearch {
  /// A detection level, and how many frames to go on each time.
  int32_t level = 0;
  int32_t frameStep = 1;
  double frameRate = 0;
  double duration = 0;
  /// Called often, with the seconds that are done; answers false to give up.
  std::function<bool(double)> report;
};

/// `scenes` is whole, or empty.
SearchResult findScenes(FrameSource& frames, const SceneSearch& search, std::vector<FoundScene>& scenes);

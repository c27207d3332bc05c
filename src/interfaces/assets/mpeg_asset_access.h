// Answered by an asset that is one scene of a video: which part of its container it stands for.
#pragma once

#include <vector>

#include "platform/com/unknown.h"

/// Of the other kinds, scenes cannot be played.
enum class VideoKind : int32_t { kTimedFrames = 6, kWindowsMedia = 11, kRatedFrames = 12 };

struct SceneFrames {
  int32_t first = 0;
  int32_t last = 0;
  /// Microseconds.
  int32_t frameDuration = 0;
  double frameRate = 0;
};

struct IMPEGAssetAccess : IUnknown {
  static constexpr IID kIID = "093E427A-352C-4769-AD54-3BE5BEA0DF30"_guid;

  virtual HRESULT GetKind(VideoKind* kind) = 0;
  virtual HRESULT GetFrames(SceneFrames* frames) = 0;
  /// Milliseconds, one for each frame of a Windows Media scene.
  virtual HRESULT GetFrameTimes(std::vector<int32_t>* times) = 0;
};

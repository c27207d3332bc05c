// Which video an asset holds, as the filter tells them apart.
#pragma once

#include <cstdint>

#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

/// Each has a format of the filter.
enum class tFilterVideoKind : int32_t {
  kQuickTime = 1,
  kMpeg = 5,
  kAvi = 6,
  kDigitalVideo = 7,
  kFlash = 8,
  kAnimation = 9,
  kMobile = 10,
  kWindowsMedia = 11,
  kRealMedia = 13,
  kDivX = 14,
  kRawYuv = 15,
  kMxf = 16,
  kFlashVideo = 17,
  kH263 = 18,
};

struct FilterVideo {
  /// -1 when nothing is known of a scene's video.
  int32_t format = -1;
  tFilterVideoKind kind{};
  /// Found by its first bytes, and not by its extension.
  bool byContent = false;
  bool isScene = false;
};

/// False unless the asset is a video of that format, or a scene of any.
bool IdentifyVideo(IAssetAccess* asset, int32_t format, FilterVideo& video);

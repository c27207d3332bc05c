// The records of the two kinds of metafile, played on a device.
#pragma once

#include "plugins/sdk/metafile/device.h"

namespace metafile {

/// What a metafile says about its size.
struct Frame {
  Bounds bounds;                   ///< In units of the device that it was made for.
  double pixelsPerMillimetre = 4;  ///< Of that device.
};

bool isPlainMetafile(ByteSpan bytes);
/// Nothing when the metafile never sets a window; its bounds are then what it draws.
std::optional<Frame> plainFrame(ByteSpan bytes);
void playPlainMetafile(ByteSpan bytes, int32_t pixelSize, Device& device);

bool isEnhancedMetafile(ByteSpan bytes);
std::optional<Frame> enhancedFrame(ByteSpan bytes);
void playEnhancedMetafile(ByteSpan bytes, int32_t pixelSize, Device& device);

}  // namespace metafile

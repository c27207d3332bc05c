// Which kind of video an asset holds, by its first bytes and else by its extension.
#pragma once

#include <cstdint>

struct IAssetAccess;
struct IDataStream;

/// References in catalogs hold these numbers.
enum class tVideoKind : int32_t {
  kVideoKindNone = 0,
  kVideoKindQuickTime = 1,
  kVideoKindMpegProgram = 2,
  kVideoKindMpegVideo = 3,
  kVideoKindMpegTransport = 4,
  kVideoKindAvi = 6,
  kVideoKindWindowsMedia = 11,
  kVideoKindMediaDetector = 12,
  kVideoKindRawYuv = 15,
};

struct DetectedVideo {
  tVideoKind kind = tVideoKind::kVideoKindNone;
  bool isMpeg2 = false;
  bool isAnimation = false;
  bool isFlv = false;

  explicit operator bool() const { return kind != tVideoKind::kVideoKindNone; }
};

/// `asAvi` tells AVI files from those that are read by their times, as movies are.
DetectedVideo DetectVideoKind(IAssetAccess* asset, bool asAvi = true, bool asWindowsMedia = true);

/// Whether packets of 188 bytes follow each other.
bool IsTransportStream(IDataStream* stream);
/// Whether an extension follows the first sequence header.
bool IsMpeg2VideoStream(IDataStream* stream);

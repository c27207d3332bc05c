#include "plugins/sdk/video/video_kind.h"

#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_codes.h"
#include "plugins/sdk/video/stream_bits.h"

namespace {

using enum tVideoKind;

constexpr size_t kPacketBytes = 188;
constexpr uint8_t kPacketMark = 0x47;
constexpr uint64_t kSmallestTransportStream = 6 * kPacketBytes;

DetectedVideo kindByExtension(IAssetAccess* asset, bool asAvi, bool asWindowsMedia) {
  const auto is = [&](std::initializer_list<std::string_view> extensions) {
    return filter::hasExtension(asset, extensions);
  };
  if ((asAvi && is({"avi"})) || is({"divx"})) return {kVideoKindAvi};
  if (is({"ram", "rm", "rmvb", "mxf"})) return {kVideoKindMediaDetector};
  if (is({"flv"})) return {.kind = kVideoKindMediaDetector, .isFlv = true};
  if (asWindowsMedia && is({"asf", "wmv", "asx", "wm"})) return {kVideoKindWindowsMedia};
  if (is({"yuv"})) return {kVideoKindRawYuv};
  if (is({"swf", "flc", "fli"})) return {.kind = kVideoKindQuickTime, .isAnimation = true};
  if (is({"mov", "qt", "mp4", "dv", "3gp", "3g2", "avi"})) return {kVideoKindQuickTime};
  return {};
}

}  // namespace

DetectedVideo DetectVideoKind(IAssetAccess* asset, bool asAvi, bool asWindowsMedia) {
  if (filter::hasExtension(asset, {"tmp"})) return {};
  const auto stream = filter::openData(asset);
  if (!stream || streams::size(stream).value_or(0) <= sizeof(uint32_t)) return {};
  const uint32_t start = StreamBits(stream).PeekBits(32);
  if (start == mpeg::startCode(mpeg::kPack)) return {kVideoKindMpegProgram, IsMpeg2VideoStream(stream)};
  if (start == mpeg::startCode(mpeg::kSequence)) return {kVideoKindMpegVideo, IsMpeg2VideoStream(stream)};
  if (IsTransportStream(stream)) return {kVideoKindMpegTransport};
  return kindByExtension(asset, asAvi, asWindowsMedia);
}

bool IsTransportStream(IDataStream* stream) {
  const auto head = filter::readHead(stream, kSmallestTransportStream);
  if (!head || head->size() < kSmallestTransportStream || filter::startsWith(stream, "GIF8")) return false;
  for (size_t i = 0; i < head->size(); i += kPacketBytes) {
    if ((*head)[i] != kPacketMark) return false;
  }
  return true;
}

bool IsMpeg2VideoStream(IDataStream* stream) {
  StreamBits bits(stream);
  if (!bits.FindStartCode(mpeg::kSequence)) return false;
  bits.skipBits(32);
  return bits.SkipToNextStartCode() == mpeg::kExtension;
}

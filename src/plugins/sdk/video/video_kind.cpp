#include "plugins/sdk/video/video_kind.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_codes.h"
#include "plugins/sdk/video/stream_bits.h"

namespace {

using enum tVideoKind;

constexpr size_t kPacketBytes = 188;
constexpr uint64_t kSmallestTransportStream = 6 * kPacketBytes;

DetectedVideo kindByExtension(IAssetAccess* asset, bool asAvi, bool asWindowsMedia) {
  const std::u16string extension = filter::smallExtensionOf(asset);
  const auto is = [&](std::initializer_list<std::string_view> extensions) {
    return std::ranges::any_of(extensions, [&](std::string_view each) { return std::ranges::equal(extension, each); });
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

/// Of what a transport stream must hold at least. A GIF file starts with the same byte.
bool hasPacketMarks(ByteSpan head) {
  constexpr std::string_view kGif = "GIF8";
  if (head.size() < kSmallestTransportStream || std::ranges::equal(head.first(kGif.size()), kGif)) return false;
  for (size_t i = 0; i < head.size(); i += kPacketBytes) {
    if (head[i] != mpeg::kPacketMark) return false;
  }
  return true;
}

}  // namespace

DetectedVideo DetectVideoKind(IAssetAccess* asset, bool asAvi, bool asWindowsMedia) {
  if (filter::hasExtension(asset, {"tmp"})) return {};
  const filter::Head head(asset, kSmallestTransportStream);
  if (head.bytes().size() <= sizeof(uint32_t)) return {};
  const uint32_t start = ByteReader(head.bytes(), ByteOrder::kBig).u32();
  const auto isMpeg2 = [asset] { return IsMpeg2VideoStream(filter::openData(asset)); };
  if (start == mpeg::startCode(mpeg::kPack)) return {kVideoKindMpegProgram, isMpeg2()};
  if (start == mpeg::startCode(mpeg::kSequence)) return {kVideoKindMpegVideo, isMpeg2()};
  if (hasPacketMarks(head.bytes())) return {kVideoKindMpegTransport};
  return kindByExtension(asset, asAvi, asWindowsMedia);
}

bool IsTransportStream(IDataStream* stream) {
  const auto head = filter::readHead(stream, kSmallestTransportStream);
  return head && hasPacketMarks(*head);
}

bool IsMpeg2VideoStream(IDataStream* stream) {
  StreamBits bits(stream);
  if (!bits.FindStartCode(mpeg::kSequence)) return false;
  bits.skipBits(32);
  return bits.SkipToNextStartCode() == mpeg::kExtension;
}

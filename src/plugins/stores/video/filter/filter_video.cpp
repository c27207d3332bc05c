/*
 * Decides whether an asset is a video of the format asked for, and fills in what kind it is. Names
 * are compared first, so that most mismatched files are refused unread; then the first bytes
 * decide, and the extension only where they say nothing. A scene is judged by the container it
 * lies in, and its format need not match.
 */
#include "plugins/stores/video/filter/filter_video.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/mpeg_asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_codes.h"
#include "plugins/sdk/video/video_kind.h"

namespace {

using enum tFilterVideoKind;

// An MPEG stream shares format 0 and kMpeg with MP4 files. Only byContent tells them apart later.
constexpr FilterVideo kMpegStream = {0, kMpeg, true};
constexpr FilterVideo kH263Stream = {13, kH263, true};

struct NamedVideo {
  std::string_view extension;
  int32_t format;
  tFilterVideoKind kind;
};

// The numbers are places in the filter's kFormats, so both tables must change together. Format 12
// has no entry here, so only scenes pass when it is asked for.
constexpr NamedVideo kNamedVideos[] = {
    {"mp4", 0, kMpeg},      {"m4b", 0, kMpeg},        {"mov", 1, kQuickTime}, {"qt", 1, kQuickTime},
    {"avi", 2, kAvi},       {"dv", 3, kDigitalVideo}, {"swf", 4, kFlash},     {"flc", 5, kAnimation},
    {"fli", 5, kAnimation}, {"3gp", 6, kMobile},      {"3g2", 6, kMobile},    {"ram", 7, kRealMedia},
    {"rm", 7, kRealMedia},  {"rmvb", 7, kRealMedia},  {"divx", 8, kDivX},     {"yuv", 9, kRawYuv},
    {"mxf", 10, kMxf},      {"flv", 11, kFlashVideo},
};

const NamedVideo* findByName(IAssetAccess* asset) {
  const std::u16string extension = filter::smallExtensionOf(asset);
  const auto* named = std::ranges::find_if(
      kNamedVideos, [&](const NamedVideo& each) { return std::ranges::equal(extension, each.extension); });
  return named == std::end(kNamedVideos) ? nullptr : named;
}

bool isNamedAs(IAssetAccess* asset, int32_t format) {
  const std::u16string extension = filter::smallExtensionOf(asset);
  return std::ranges::any_of(kNamedVideos, [&](const NamedVideo& each) {
    return each.format == format && std::ranges::equal(extension, each.extension);
  });
}

// Matches the 22 bits of the H.263 picture start code and the fixed bits 1 and 0 that follow the
// 8-bit frame number. 0x00008002 passes, 0x00008003 does not.
bool isH263Start(uint32_t word) { return word >= 0x8000 && word < 0x8400 && (word & 3) == 2; }

/// By its first bytes, else by its extension. False for a file that is too short or cannot be read.
bool identify(IAssetAccess* asset, FilterVideo& video) {
  // Asks for one byte more than the word needs, so a file of exactly four bytes counts as too
  // short.
  const filter::Head head(asset, sizeof(uint32_t) + 1);
  if (head.bytes().size() <= sizeof(uint32_t)) return false;
  const uint32_t word = ByteReader(head.bytes(), ByteOrder::kBig).u32();
  // The test for a transport stream opens the data again, so it runs only if the first byte is the
  // packet mark.
  if (word == mpeg::startCode(mpeg::kSequence) || word == mpeg::startCode(mpeg::kPack) ||
      (head.bytes().front() == mpeg::kPacketMark && IsTransportStream(filter::openData(asset)))) {
    video = kMpegStream;
  } else if (isH263Start(word)) {
    video = kH263Stream;
  } else if (const NamedVideo* named = findByName(asset)) {
    video = {named->format, named->kind};
  }
  // True even if nothing matched. The format is then still -1, which IdentifyVideo refuses for a
  // file but accepts for a scene's container.
  return true;
}

}  // namespace

bool IdentifyVideo(IAssetAccess* asset, int32_t format, FilterVideo& video) {
  // These two formats can be found by content, so their files may have another extension.
  const bool hasSignature = format == kMpegStream.format || format == kH263Stream.format;
  const bool isFile = filter::isPlainFile(asset);
  if (isFile && !hasSignature && !isNamedAs(asset, format)) return false;
  if (filter::hasExtension(asset, {"tmp"})) return false;
  // Comes before the comparison of formats, because a scene passes whatever its container holds.
  if (const auto scene = filter::sourceAs<IMPEGAssetAccess>(asset)) {
    const auto inside = scene.as<IAssetAccessInAsset>();
    CInterfacePtr<IAssetAccess> container;
    if (!inside || FAILED(inside->GetContainerAsset(container.out())) || !identify(container, video)) return false;
    video.isScene = true;
    return true;
  }
  // An MPEG stream named "a.mov" is identified as format 0, so it is refused when asked for as
  // format 1 and accepted as format 0.
  return (hasSignature || isNamedAs(asset, format)) && identify(asset, video) && video.format == format;
}

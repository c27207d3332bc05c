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

constexpr FilterVideo kMpegStream = {0, kMpeg, true};
constexpr FilterVideo kH263Stream = {13, kH263, true};

struct NamedVideo {
  std::string_view extension;
  int32_t format;
  tFilterVideoKind kind;
};

constexpr NamedVideo kNamedVideos[] = {
    {"mp4", 0, kMpeg},      {"m4b", 0, kMpeg},        {"mov", 1, kQuickTime}, {"qt", 1, kQuickTime},
    {"avi", 2, kAvi},       {"dv", 3, kDigitalVideo}, {"swf", 4, kFlash},     {"flc", 5, kAnimation},
    {"fli", 5, kAnimation}, {"3gp", 6, kMobile},      {"3g2", 6, kMobile},    {"ram", 7, kRealMedia},
    {"rm", 7, kRealMedia},  {"rmvb", 7, kRealMedia},  {"divx", 8, kDivX},     {"yuv", 9, kRawYuv},
    {"mxf", 10, kMxf},      {"flv", 11, kFlashVideo},
};

const NamedVideo* findByName(IAssetAccess* asset) {
  CXString extension = filter::extensionOf(asset);
  extension.toLower();
  const auto* named = std::ranges::find(kNamedVideos, extension.toUtf8(), &NamedVideo::extension);
  return named == std::end(kNamedVideos) ? nullptr : named;
}

/// The first byte of each packet in a transport stream.
constexpr uint8_t kPacketMark = 0x47;

bool isH263Start(uint32_t word) { return word >= 0x8000 && word < 0x8400 && (word & 3) == 2; }

/// By its first bytes, else by its extension. False for a file that is too short or cannot be read.
bool identify(IAssetAccess* asset, FilterVideo& video) {
  const auto stream = filter::openData(asset);
  const auto head = stream ? filter::readHead(stream, sizeof(uint32_t) + 1) : std::nullopt;
  if (!head || head->size() <= sizeof(uint32_t)) return false;
  const uint32_t word = ByteReader(*head, ByteOrder::kBig).u32();
  if (word == mpeg::startCode(mpeg::kSequence) || word == mpeg::startCode(mpeg::kPack) ||
      (head->front() == kPacketMark && IsTransportStream(stream))) {
    video = kMpegStream;
  } else if (isH263Start(word)) {
    video = kH263Stream;
  } else if (const NamedVideo* named = findByName(asset)) {
    video = {named->format, named->kind};
  }
  return true;
}

}  // namespace

CInterfacePtr<IAssetAccess> SourceOf(IAssetAccess* asset) {
  CInterfacePtr<IAssetAccess> source;
  const auto wrapper = queryInterface<IMultiTypeAsset>(asset);
  return wrapper && SUCCEEDED(wrapper->GetSourceAccess(source.out())) && source ? source : CInterfacePtr(asset);
}

bool IdentifyVideo(IAssetAccess* asset, int32_t format, FilterVideo& video) {
  if (filter::hasExtension(asset, {"tmp"})) return false;
  const auto source = SourceOf(asset);
  if (source.as<IMPEGAssetAccess>()) {
    const auto scene = source.as<IAssetAccessInAsset>();
    CInterfacePtr<IAssetAccess> container;
    if (!scene || FAILED(scene->GetContainerAsset(container.out())) || !identify(container, video)) return false;
    video.isScene = true;
    return true;
  }
  // Only two formats have a signature, so that the others leave most files unopened.
  const NamedVideo* named = findByName(asset);
  const bool mayFit =
      format == kMpegStream.format || format == kH263Stream.format || (named && named->format == format);
  return mayFit && identify(asset, video) && video.format == format;
}

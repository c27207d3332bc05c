/*
 * Presents one scene of a video as an asset: type, extension and dates come from the container,
 * the data from parts of its stream, and the picture from a decoder. GetKeyFrame() tries the
 * picture in memory, then the JPEG it was given, then decode(), which prefers the MPEG decoder and
 * falls back to the general reader. The picture, the decoder and the look are made on demand and
 * kept. Nothing here locks, so calls that fill them must not overlap.
 */
#include "plugins/stores/video/scenes/scene_asset.h"

#include "base/error/error.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/video/transport_data_stream.h"
#include "plugins/sdk/video/video_reader.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/mpeg_decoder.h"
#include "plugins/stores/video/scenes/outside_libraries.h"
#include "plugins/stores/video/scenes/program_stream_copy.h"
#include "plugins/stores/video/scenes/scene_error.h"
#include "plugins/stores/video/scenes/scene_look.h"

using enum tVideoKind;

namespace {

AssetDescription describe(IAssetAccess* container, int32_t number) {
  constexpr int32_t kSceneName = 520;
  AssetDescription description;
  std::u16string name(plug_in::string(kSceneName).view());
  const auto replace = [&](std::u16string_view mark, const CXString& text) {
    if (const size_t place = name.find(mark); place != name.npos) name.replace(place, mark.size(), text.view());
  };
  // The number goes in before the container's name, so that a "%d" within that name is not taken
  // for the mark.
  replace(u"%d", CXString::fromNumber(number));
  replace(u"%s", copyNameOf(container));
  description.name = name;
  container->GetDates(&description.created, &description.modified);
  return description;
}

}  // namespace

// The base is initialised before the members, so scene.number is read before scene is moved from.
CMPEGAssetAccess::CMPEGAssetAccess(IAssetAccess* container, VideoScene scene, std::vector<uint8_t> keyFrame)
    : ComDerived(CLSID_MPEGAssetStore, container, CXString::fromNumber(scene.number),
                 describe(container, scene.number)),
      scene_(std::move(scene)),
      keyFrame_(std::move(keyFrame)) {}

// Defined here because the header only declares MpegDecoder, and unique_ptr needs the whole type
// to delete it.
CMPEGAssetAccess::~CMPEGAssetAccess() = default;

HRESULT CMPEGAssetAccess::GetMacTypeCreator(CXString* type, CXString* creator) {
  return containerAsset()->GetMacTypeCreator(type, creator);
}

HRESULT CMPEGAssetAccess::GetExtension(CXString* extension) { return containerAsset()->GetExtension(extension); }

HRESULT CMPEGAssetAccess::Delete() { return fail(SceneError::kNoFile, description().name); }

HRESULT CMPEGAssetAccess::OpenDataStream(StreamMode mode, IDataStream** stream) {
  const auto data = mode == StreamMode::kRead ? openData() : nullptr;
  return data ? data.handOut(stream) : fail(SceneError::kNoFile, description().name);
}

// Builds the scene's data from parts of the container's stream. Raw video is one run of whole
// frames, MPEG streams and kVideoKindMediaDetector use the sections noted in the scene, and other
// kinds give null.
CInterfacePtr<IDataStream> CMPEGAssetAccess::openData() {
  if (scene_.size.empty()) return nullptr;
  std::vector<VideoScene::Section> sections;
  uint64_t rawLength = 0;
  if (scene_.kind == kVideoKindRawYuv) {
    rawLength = scene_.size.area() * 3 / 2;
  } else if (scene_.isMpegStream() || scene_.kind == kVideoKindMediaDetector) {
    sections = scene_.sections;
  }
  if (rawLength == 0 && sections.empty()) return nullptr;
  const auto video = filter::openData(containerAsset());
  if (!video) return nullptr;
  const auto stream = makeObject<CTransportDataStream>(video);
  for (const auto& section : sections) stream->AddSection(section.offset, section.length);
  if (rawLength > 0) {
    // last belongs to the scene, hence + 1, in 64 bits so that it cannot overflow. Frames 10 to 19
    // at 460800 bytes each start at 4608000 and are 4608000 bytes long.
    const auto frames = static_cast<uint64_t>(int64_t{scene_.last} - scene_.first + 1);
    stream->AddSection(static_cast<uint64_t>(scene_.first) * rawLength, frames * rawLength);
  }
  return stream;
}

HRESULT CMPEGAssetAccess::GetKind(VideoKind* kind) {
  *kind = static_cast<VideoKind>(scene_.kind);
  return S_OK;
}

HRESULT CMPEGAssetAccess::GetFrames(SceneFrames* frames) {
  *frames = {scene_.first, scene_.last, scene_.frameDuration, scene_.frameRate};
  return S_OK;
}

HRESULT CMPEGAssetAccess::GetFrameTimes(std::vector<int32_t>* times) {
  *times = scene_.frameTimes;
  return S_OK;
}

HRESULT CMPEGAssetAccess::GetKeyFrame(IPixmap** picture) {
  const ErrorSilencer silence;
  const bool showsKeyFrame = scene_.reference == VideoScene::kWithKeyFrame;
  if (showsKeyFrame && picture_) return picture_.handOut(picture);
  // A JPEG that cannot be read is no failure yet: the frame is then decoded from the video.
  if (showsKeyFrame && !keyFrame_.empty()) {
    if (const auto kept = filter::pixmapFromJpeg(keyFrame_)) return kept.handOut(picture);
  }
  const auto decoded = decode(showsKeyFrame ? scene_.key : scene_.first);
  // Each call on a stepping scene returns one frame and moves on, so the order of calls matters,
  // and GetFrames() reports the moved start.
  if (scene_.reference == VideoScene::kStepping) ++scene_.first;
  // A failed decode leaves picture_ null, so the next call tries again.
  if (showsKeyFrame) picture_ = decoded;
  return decoded.handOut(picture);
}

const VideoScene& CMPEGAssetAccess::GetSceneWithLook() {
  CInterfacePtr<IPixmap> picture;
  // An empty look means that none has been computed yet. The test for kWithKeyFrame also keeps
  // GetKeyFrame() from moving a stepping scene on.
  if (scene_.look.empty() && scene_.reference == VideoScene::kWithKeyFrame && SUCCEEDED(GetKeyFrame(picture.out()))) {
    scene_.look = lookOf(picture);
  }
  return scene_;
}

CInterfacePtr<IPixmap> CMPEGAssetAccess::decode(int32_t frame) {
  if (scene_.isMpegStream()) {
    if (const auto picture = decodeMpeg(frame)) return picture;
  }
  // Also reached when the MPEG decoder gave no picture.
  const auto reader = CVideoReader::open(containerAsset());
  if (!reader) return nullptr;
  // Not at the border to the frame before.
  const double middle = scene_.frameRate > 0 ? 0.5 / scene_.frameRate : 0;
  // Half a frame is added so that rounding cannot pick the frame before: at 25 frames a second,
  // 2.0 becomes 2.02 seconds.
  const double seconds = scene_.timeOf(frame) + middle;
  if (scene_.kind != kVideoKindRawYuv) return reader->GetQuickTimeFrame(seconds);
  VideoInfo info;
  info.size = scene_.size;
  info.frameRate = scene_.frameRate;
  return reader->GetYuvFrame(info, seconds);
}

CInterfacePtr<IPixmap> CMPEGAssetAccess::decodeMpeg(int32_t frame) {
  // Without a key frame, only the first call goes to a given frame. Later calls take the decoder's
  // next one and ignore the argument, in step with the ++scene_.first in GetKeyFrame().
  if (decoder_ && scene_.reference != VideoScene::kWithKeyFrame) return decoder_->nextFrame();
  if (!decoder_) decoder_ = std::make_unique<MpegDecoder>(containerAsset(), findProgramStreamCopy(containerAsset()));
  const auto entryFor = [&](const std::vector<VideoIndexEntry>& table) -> const VideoIndexEntry* {
    if (table.empty()) return nullptr;
    // Finds the last entry at or before the frame; the table must be sorted by frame. With entries
    // at 0, 12 and 24, frame 20 finds 24 and steps back to 12. A frame before the first entry gets
    // the first.
    const auto after = std::ranges::upper_bound(table, frame, {}, &VideoIndexEntry::frame);
    return &*(after == table.begin() ? after : after - 1);
  };
  return decoder_->frameAt(frame, entryFor(scene_.pictures), entryFor(scene_.sequences));
}

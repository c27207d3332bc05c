/*
 * Cuts a video into scenes, hands them out one after the other as assets, and matches them with
 * former ones. Init settles the kind and the measures of the video, on which everything else
 * relies. Next and Recognize both go through findScenes, which searches until it has succeeded
 * once. It either fills a list of scenes, from the cache or by detection, or only reckons how many
 * intervals of fixed length there are, from which sceneAt builds each scene when it is asked for.
 * Looks that Recognize has gathered are kept, so that scenes handed out later carry them.
 */
#include "plugins/stores/video/scenes/scene_parser.h"

#include <algorithm>
#include <cmath>

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/thread/cancel_scope.h"
#include "base/thread/thread.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/mpeg_asset_access.h"
#include "platform/media/movie_readers.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/video/video_reader.h"
#include "plugins/stores/video/scenes/mpeg_decoder.h"
#include "plugins/stores/video/scenes/outside_libraries.h"
#include "plugins/stores/video/scenes/program_stream_copy.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/scenes/scene_error.h"
#include "plugins/stores/video/scenes/scene_look.h"
#include "plugins/stores/video/scenes/scene_reference.h"
#include "plugins/stores/video/scenes/scene_search.h"

using enum tVideoKind;

namespace {

constexpr double kUsualFrameRate = 25;
constexpr double kMicroseconds = 1e6;
constexpr double kMilliseconds = 1e3;
/// In seconds. Where frames lie further apart, the clock was set in between.
constexpr double kLongestStill = 6 * 3600;
constexpr int64_t kMpegRateUnit = 400;
constexpr int64_t kBitsPerByte = 8;

// Cuts off the fraction and turns negative values into 0. Callers that want the nearest frame must
// round first.
int32_t asInt32(double value) { return static_cast<int32_t>(std::clamp<double>(value, 0, INT32_MAX)); }

/// When the last frame starts that the file holds; 0 when none can be decoded.
double lastFrameTime(IAssetAccess* video, double duration) {
  const auto source = StreamSource::open(video);
  if (!source) return 0;
  CXString extension = filter::extensionOf(video);
  extension.toLower();
  const auto frames = media::FrameReader::open(*source, extension.toUtf8());
  // Seeks to the claimed end and takes the time of the picture that comes out there. Only the time
  // is wanted, so a single pixel will do.
  const auto last = frames && (*frames)->seek(duration) ? (*frames)->render({1, 1}) : media::Status::kNoPicture;
  return last ? last->time : 0;
}

// Makes a scene just to ask it, so that the rule stays in VideoScene alone.
bool isMpegStream(tVideoKind kind) { return VideoScene{.kind = kind}.isMpegStream(); }

}  // namespace

bool CMPEGAssetParser::Init(IAssetAccess* container) {
  const ErrorSilencer silence;
  if (queryInterface<IMPEGAssetAccess>(container)) return false;
  const bool detects = options_.autoSceneDetection;
  // Only detection needs this library. Scenes of fixed length can be made without it.
  if (detects && !findShotLibrary()) return false;
  container_ = unwrapped(container);
  detected_ = DetectVideoKind(container_);
  if (!detected_) return false;
  // An MPEG stream is indexed only while its pictures pass anyway.
  if (isMpegStream(detected_.kind) && (!detects || !findDecoderLibrary())) detected_.kind = kVideoKindQuickTime;
  return measure();
}

bool CMPEGAssetParser::measure() {
  const auto reader = CVideoReader::open(container_);
  if (!reader) return false;
  const auto data = filter::openData(container_);
  dataSize_ = data ? streams::size(data).value_or(0) : 0;
  // Raw YUV has its measures from here alone. The fallbacks below ask the QuickTime and MPEG
  // readers.
  if (detected_.kind == kVideoKindRawYuv) return reader->ReadYuvInfo(info_);
  if (!reader->ReadQuickTimeInfo(info_)) return false;
  // When this gives no duration either, detectScenes derives one from the last scene it finds.
  if (info_.duration <= 0 && reader->GetMpegVideoFrame(0)) info_.duration = reader->mpeg().duration;
  // Durations and frame times are divided by the rate, so it must not stay 0.
  if (info_.frameRate <= 0) info_.frameRate = kUsualFrameRate;
  return true;
}

HRESULT CMPEGAssetParser::Next(IAssetAccess** asset, GUID* type) {
  *asset = nullptr;
  if (!findScenes()) return E_FAIL;
  // The end of the scenes is told apart from a failed search by the result only; the asset is null
  // in both cases.
  if (next_ >= count_) return S_FALSE;
  *type = kFileAssetType;
  KeptScene found = sceneAt(next_++);
  return makeObject<CMPEGAssetAccess>(container_, std::move(found.scene), std::move(found.picture)).handOut(asset);
}

KeptScene CMPEGAssetParser::sceneAt(int32_t index) const {
  const auto place = static_cast<size_t>(index);
  KeptScene found;
  // countScenes makes this at least 1, so a positive value means fixed lengths.
  if (framesPerScene_ > 0) {
    // With 25 frames in each scene and 60 in all, index 2 gives frames 50 to 59 and the key frame
    // 54. When gaps were left out, the index leads to an interval first: with intervals 0, 1 and
    // 40, index 2 begins at frame 1000.
    const int32_t first = (intervals_.empty() ? index : intervals_[place]) * framesPerScene_;
    const int32_t last = std::min(first + (framesPerScene_ - 1), frameCount_ - 1);
    found.scene = sceneOf(first, last, first + (last - first) / 2);
  } else {
    found = scenes_[place];
  }
  found.scene.number = index + 1;
  // There may be fewer looks than scenes, as gathering them can be cancelled.
  if (place < looks_.size()) found.scene.look = looks_[place];
  return found;
}

HRESULT CMPEGAssetParser::Recognize(std::span<const CInterfacePtr<IAssetRef>> former, std::vector<int32_t>* matches) {
  if (!findScenes()) return E_FAIL;
  std::vector<VideoScene> before;
  std::vector<int32_t> indexes;
  for (size_t i = 0; i < former.size(); ++i) {
    const auto reference = queryInterface<IMPEGAssetRef>(former[i].get());
    auto scene = reference ? reference->GetScene() : std::nullopt;
    // What is no scene, or gives none, is skipped. The places in the shorter list then differ from
    // those in former, and indexes leads back.
    if (!scene) continue;
    before.push_back(std::move(*scene));
    indexes.push_back(static_cast<int32_t>(i));
  }
  *matches = recognizeScenes(presentScenes(before), before);
  // If former[0] was skipped, a match of 0 becomes 1 here.
  for (int32_t& match : *matches) match = match < 0 ? kNone : indexes[static_cast<size_t>(match)];
  return S_OK;
}

/// At regular intervals each look takes a search in the video, so an unchanged one is spared that.
std::vector<VideoScene> CMPEGAssetParser::presentScenes(std::span<const VideoScene> former) {
  std::vector<VideoScene> present;
  for (int32_t index = 0; index < count_; ++index) present.push_back(sceneAt(index).scene);
  // When no former scene has a look, there is nothing to compare with, and the search for looks is
  // spared.
  const bool hasLooks = std::ranges::any_of(former, [](const VideoScene& scene) { return !scene.look.empty(); });
  if (!hasLooks || (framesPerScene_ > 0 && areUnchanged(present, former))) return present;
  const std::stop_token cancelled = currentCancelToken();
  // After a cancellation the remaining scenes have no look, and can still be matched by their
  // times.
  for (int32_t index = 0; index < count_ && !cancelled.stop_requested(); ++index) {
    KeptScene found = sceneAt(index);
    const auto scene = makeObject<CMPEGAssetAccess>(container_, std::move(found.scene), std::move(found.picture));
    looks_.push_back(scene->GetSceneWithLook().look);
    present[static_cast<size_t>(index)].look = looks_.back();
  }
  return present;
}

bool CMPEGAssetParser::findScenes() {
  // Set only on success, so a detection that failed or was cancelled runs again with the next
  // call.
  if (isSearched_) return true;
  if (!options_.autoSceneDetection) {
    countScenes();
    return isSearched_ = true;
  }
  // Reached only with detection. Fixed lengths are reckoned anew each time and never touch the
  // cache.
  const SceneCache cache(container_, options_);
  if (auto kept = cache.load()) {
    scenes_ = std::move(*kept);
  } else if (detectScenes()) {
    cache.save(scenes_);
  } else {
    return false;
  }
  count_ = static_cast<int32_t>(scenes_.size());
  return isSearched_ = true;
}

void CMPEGAssetParser::countScenes() {
  const bool inSeconds = options_.fixedSceneMode == FixedScenes::kSeconds;
  // Rounds the rate up, unless it is hardly above a whole number: 29.97 becomes 30, and 25 stays
  // 25. Each scene thus has the same whole number of frames.
  const double length = inSeconds ? std::trunc(info_.frameRate + 0.9) * options_.secondsPerScene
                                  : static_cast<double>(options_.framesPerScene);
  frameCount_ = asInt32(std::round(info_.duration * info_.frameRate));
  if (frameCount_ > 0 && detected_.kind != kVideoKindRawYuv) {
    // The header may claim any duration.
    const double last = std::round(lastFrameTime(container_, info_.duration) * info_.frameRate);
    // Frames count from 0, hence the 1. The number can only shrink, and when no picture can be
    // decoded, one frame is left.
    frameCount_ = std::min(frameCount_, asInt32(last + 1));
  }
  // A scene is never longer than the video. The upper limit must be at least 1, or the clamp would
  // have its limits reversed for a video without frames.
  framesPerScene_ = std::clamp(asInt32(length), 1, std::max(frameCount_, 1));
  // Rounds up, so that the rest becomes a shorter scene: 60 frames by 25 make 3.
  count_ = frameCount_ / framesPerScene_ + (frameCount_ % framesPerScene_ != 0);
  if (detected_.kind != kVideoKindRawYuv) leaveOutGaps();
}

/// One false time is enough to make a short video look long. In slide shows and recordings of screens, a picture can
/// stand for an hour.
void CMPEGAssetParser::leaveOutGaps() {
  // Only then is the video so small for its duration that reading it through takes no time.
  constexpr uint64_t kBytesPerFrame = 1000;
  if (dataSize_ / kBytesPerFrame > static_cast<uint64_t>(frameCount_)) return;
  const auto reader = CVideoReader::open(container_);
  media::Movie* const movie = reader ? reader->OpenQuickTimeMovie() : nullptr;
  if (!movie) return;
  const std::vector<double> inFile = movie->frameTimes();
  std::vector<double> times;
  for (size_t i = 0; i < inFile.size(); ++i) {
    const double before = inFile[i > 0 ? i - 1 : 0];
    const double after = i + 1 < inFile.size() ? inFile[i + 1] : std::min(inFile[i], info_.duration);
    // A time is kept when it lies between its neighbours in the file, or outside them by no more
    // than kLongestFrame. Of 0, 1, 90000 and 2, the third is 89998 away from the nearer neighbour,
    // while 1 and 2 still pass beside it.
    const double nearest = std::clamp(inFile[i], std::min(before, after), std::max(before, after));
    if (std::abs(inFile[i] - nearest) <= kLongestFrame) times.push_back(inFile[i]);
  }
  // The file may hold its frames in another order than they are shown, and the pauses below are
  // those between times that follow each other.
  std::ranges::sort(times);
  // The interval in which a time lies. Times behind the end count for the last frame.
  const auto intervalAt = [&](double seconds) {
    return asInt32(std::min<double>(std::round(seconds * info_.frameRate), frameCount_ - 1)) / framesPerScene_;
  };
  for (size_t i = 0; i < times.size(); ++i) {
    // A picture fills all intervals until the next one begins. Before a pause that is too long,
    // and at the end, it has only its own.
    const bool isShown = i + 1 < times.size() && times[i + 1] - times[i] <= kLongestStill;
    const int32_t last = intervalAt(isShown ? times[i + 1] : times[i]);
    for (int32_t each = intervalAt(times[i]); each <= last; ++each) {
      // The times rise, so a look at the last entry is enough to keep out doubles.
      if (intervals_.empty() || intervals_.back() < each) intervals_.push_back(each);
    }
  }
  // Without a single usable time, the count stays as countScenes reckoned it.
  if (!intervals_.empty()) count_ = static_cast<int32_t>(intervals_.size());
}

bool CMPEGAssetParser::detectScenes() {
  const auto frames = FrameSource::open(container_, detected_.kind, info_);
  if (!frames) return fail(SceneError::kVideoUnreadable, copyNameOf(container_));
  const std::stop_token ending = CZthThread::currentStopToken();
  const std::stop_token cancelled = currentCancelToken();
  const auto progress = showProgress();
  // The search goes on while this returns true. The thread, the caller's token and the dialog can
  // each end it, and without a dialog the tokens alone decide.
  const auto report = [&](double seconds) {
    bool isCancelled = ending.stop_requested() || cancelled.stop_requested();
    if (progress && !isCancelled) {
      progress->setValue(asInt32(seconds));
      progress->isCancelled(&isCancelled);
    }
    return !isCancelled;
  };
  // MPEG streams are always looked at frame by frame.
  const bool takesSteps = options_.useFrameStep && !isMpegStream(detected_.kind);
  std::vector<FoundScene> found;
  const SceneSearch search{options_.detectionLevel, takesSteps ? options_.frameStep : 1, info_.frameRate,
                           info_.duration, report};
  switch (::findScenes(*frames, search, found)) {
    case SearchResult::kCancelled:
      return fail(Error::kUserCancel);
    case SearchResult::kUnreadable:
      return fail(SceneError::kVideoUnreadable, copyNameOf(container_));
    case SearchResult::kFound:
      break;
  }

  // Must come before sceneOf, which needs the duration for the size of the data. At 25 frames a
  // second, a last frame of 249 makes 10 seconds.
  if (info_.duration <= 0 && !found.empty()) info_.duration = (found.back().last + 1) / info_.frameRate;
  std::unique_ptr<MpegDecoder> decoder;
  if (isMpegStream(detected_.kind)) {
    if (options_.keepConvertedFile) makeProgramStreamCopy(container_, detected_.kind);
    decoder = std::make_unique<MpegDecoder>(container_);
  }
  for (FoundScene& each : found) {
    VideoScene scene = sceneOf(each.first, each.last, each.key);
    // Only the scene whose index cannot be read falls back to QuickTime; the others stay what they
    // are.
    if (decoder && !decoder->readIndex(scene)) scene.kind = kVideoKindQuickTime;
    scenes_.push_back({std::move(scene), std::move(each.picture)});
  }
  return true;
}

VideoScene CMPEGAssetParser::sceneOf(int32_t first, int32_t last, int32_t key) const {
  VideoScene scene;
  scene.kind = detected_.kind;
  scene.isMpeg2 = detected_.isMpeg2;
  scene.first = first;
  scene.last = last;
  scene.key = key;
  scene.size = info_.size;
  scene.frameRate = info_.frameRate;
  scene.duration = (last - first + 1) / info_.frameRate;
  if (info_.duration > 0) {
    // An estimate by the share of time: 10 of 100 seconds of a file of 50,000,000 bytes make
    // 5,000,000. The share is capped, as a scene can come out longer than the stated duration.
    scene.dataSize = asInt32(static_cast<double>(dataSize_) * std::min(scene.duration / info_.duration, 1.0));
  }
  // A rate of 4,000,000 bits becomes 10,000 for MPEG streams, in units of 400, and 500,000 bytes
  // for other kinds.
  const int64_t unit = scene.isMpegStream() ? kMpegRateUnit : kBitsPerByte;
  scene.bitRate = asInt32(static_cast<double>(info_.videoBitRate / unit));
  scene.frameDuration = asInt32(std::round(kMicroseconds / info_.frameRate));
  if (scene.kind == kVideoKindWindowsMedia) {
    // One time for each frame, both ends included, as packScene counts them. Frame 3 at 25 frames
    // a second starts at 120 milliseconds.
    for (int32_t frame = first; frame <= last; ++frame) {
      scene.frameTimes.push_back(asInt32(std::round(frame * kMilliseconds / info_.frameRate)));
    }
  }
  return scene;
}

CInterfacePtr<IProgress> CMPEGAssetParser::showProgress() const {
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  if (!progress) return nullptr;
  const CXString title = plug_in::string(plug_in::kNameString);
  progress->init(&title, true, true);
  progress->setText(progressText());
  // In whole seconds, as detectScenes reports them. The extra one keeps the maximum above 0 for a
  // video shorter than a second or of unknown length.
  progress->setMaximum(asInt32(info_.duration) + 1);
  progress->setValue(0);
  return progress;
}

CXString CMPEGAssetParser::progressText() const {
  constexpr int32_t kFirstText = 600;
  // Each detection level has its own text, from 600 for level 0 to 604 for level 4, with the name
  // of the video put in.
  return CXString::formatted(plug_in::string(kFirstText + options_.detectionLevel), copyNameOf(container_));
}

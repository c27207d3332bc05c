/*
 * Decides whether an asset is a movie or sound, and opens one from a file on disk. Opening first
 * works out the time range when the asset is a scene, then looks for a path: the asset's own file,
 * its container's file, and last a temporary copy. The range has to come first, because the search
 * for a path depends on it. The object keeps the copy, the byte source and the movie together, and
 * a step that fails ends in null.
 */
#include "apps/folionix/preview/movie_file.h"

#include <algorithm>

#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/mpeg_asset_access.h"
#include "interfaces/assets/zip_assets.h"
#include "operations/selection/asset_files.h"
#include "platform/media/formats.h"

namespace {

// Looked up before the table of formats and the first bytes, so these are refused whatever either
// would say. Entries must be lower case, since the extension is lowered before the comparison.
constexpr std::string_view kNeverPlayed[] = {"bmp", "dib", "gif", "jfif", "jpe", "jpeg", "jpg", "tga", "zip", "gz"};
constexpr uint64_t kHeadBytes = 256;
/// The length of a scene of one frame.
constexpr double kShortestScene = 0.001;

std::string extensionOf(IAssetAccess* asset) {
  CXString extension;
  asset->GetExtension(&extension);
  extension.toLower();
  return extension.toUtf8();
}

AssetPtr containerOf(IAssetAccess* asset) {
  AssetPtr container;
  if (const auto inner = AssetPtr(asset).as<IAssetAccessInAsset>()) inner->GetContainerAsset(container.out());
  return container;
}

// Accepts null, as containerOf gives null for an asset that lies in no other.
CInterfacePtr<IDataStream> streamOf(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> stream;
  if (asset) asset->OpenDataStream(StreamMode::kRead, stream.out());
  return stream;
}

bool beginsAsMovie(IAssetAccess* asset) {
  auto stream = streamOf(asset);
  if (!stream) stream = streamOf(containerOf(asset));
  if (!stream) return false;
  // A stream shorter than the limit is read whole: one of 100 bytes gives a head of 100. The read
  // must come before the test below, since it fills the buffer that is examined.
  std::vector<uint8_t> head(std::min(streams::size(stream).value_or(0), kHeadBytes));
  media::MemorySource source(head);
  return streams::readAt(stream, 0, head) && media::IsRegisteredMediaFile(source);
}

std::optional<MovieFile::Range> rangeOf(IMPEGAssetAccess& scene, bool isAvi) {
  VideoKind kind{};
  if (FAILED(scene.GetKind(&kind))) return std::nullopt;
  // In an AVI, whatever is not counted by frame rate is counted by frame duration, even if its
  // kind is Windows Media.
  if (isAvi && kind != VideoKind::kRatedFrames) kind = VideoKind::kTimedFrames;

  SceneFrames frames;
  if (FAILED(scene.GetFrames(&frames))) return std::nullopt;
  // Both ends lie within their frames, since at a border the neighbour may show.
  if (kind == VideoKind::kWindowsMedia) {
    std::vector<int32_t> times;
    if (FAILED(scene.GetFrameTimes(&times)) || times.empty() || times.back() < times.front()) return std::nullopt;
    // Times come in milliseconds. At 25 frames a second half a frame is 0.02 s, so 1000 to 3000
    // becomes 1.02 to 3.02 s. Without a rate nothing is added.
    const double middle = frames.frameRate > 0 ? 0.5 / frames.frameRate : 0;
    return MovieFile::Range{times.front() / 1e3 + middle, times.back() / 1e3 + middle};
  }
  // Frames 10 to 19 of 0.04 s each give 0.42 to 0.78 s.
  const auto withFramesOf = [&](double seconds) {
    return MovieFile::Range{(frames.first + 0.5) * seconds, (frames.last + 0.5) * seconds};
  };
  if (kind == VideoKind::kTimedFrames) return withFramesOf(frames.frameDuration / 1e6);
  if (kind == VideoKind::kRatedFrames && frames.frameRate > 0) return withFramesOf(1 / frames.frameRate);
  return std::nullopt;
}

}  // namespace

bool MovieFile::isMovie(IAssetAccess* asset) {
  const std::string extension = extensionOf(asset);
  if (std::ranges::count(kNeverPlayed, extension) > 0) return false;
  const media::Format* format = media::formatForExtension(extension);
  return format ? format->kind != media::FormatKind::kStill : beginsAsMovie(asset);
}

std::unique_ptr<MovieFile> MovieFile::open(IAssetAccess* asset, IAssetStoreMgr* stores) {
  std::unique_ptr<MovieFile> file(new MovieFile);
  const std::string extension = extensionOf(asset);
  if (const auto scene = AssetPtr(asset).as<IMPEGAssetAccess>()) {
    file->range_ = rangeOf(*scene.get(), extension == "avi");
    if (!file->range_) return nullptr;
    // When first and last are the same frame, both ends fall on its middle, and the range would be
    // empty.
    file->range_->stop = std::max(file->range_->stop, file->range_->start + kShortestScene);
  }
  const auto path = file->findPath(asset, stores);
  if (path) file->source_ = media::openFileSource(path->toUtf8());
  if (!file->source_) return nullptr;
  auto opened = media::Movie::open(*file->source_, extension);
  if (!opened) return nullptr;
  file->movie_ = std::move(*opened);
  return file;
}

MovieFile::~MovieFile() {
  if (tempCopy_) discardAsset(tempCopy_);
}

std::optional<osFileSpec> MovieFile::findPath(IAssetAccess* asset, IAssetStoreMgr* stores) {
  if (auto path = localFilePath(asset)) return path;
  const AssetPtr container = containerOf(asset);
  // A scene's times count from the start of the whole video. A locked member of an archive stays locked.
  const bool ofContainer = container && (range_ || (!streamOf(asset) && !AssetPtr(asset).as<IZipAssetAccess>()));
  const auto outerPath = ofContainer ? localFilePath(container) : std::nullopt;
  if (outerPath) return outerPath;
  // The copy is made of whatever the path was sought for: the container for a scene that has one,
  // otherwise mostly the asset itself. The destructor discards it.
  IAssetAccess* const original = ofContainer ? container.get() : asset;
  if (!stores || FAILED(stores->CreateTemporaryCopy(original, IWinFileAssetAccess::kIID, tempCopy_.out()))) {
    return std::nullopt;
  }
  return localFilePath(tempCopy_);
}

#include "plugins/filters/windows_media/wmv_reader.h"

#include "base/error/error.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/movie_thumbnail.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

template <class T, class Measured>
void correct(T& value, Measured measured) {
  if (measured > 0) value = static_cast<T>(measured);
}

CInterfacePtr<IPixmap> blackFrame(media::Size size, media::Size box) {
  constexpr uint64_t kMostPixels = 64 << 20;
  if (size.empty() || size.area() > kMostPixels) return nullptr;
  media::Picture black{.size = media::fitInside(size, box), .pixels = {}};
  black.pixels.resize(black.rowBytes() * black.size.height);
  return makeObject<CGWorldPixmap>(std::move(black));
}

}  // namespace

bool CWMVReader::Open(IAssetAccess* asset) {
  const ErrorSilencer silence;
  auto header = ReadAsfHeader(filter::openData(asset));
  if (!header) return false;
  header_ = std::move(*header);
  movie_ = makeObject<CQTMovie>(nullptr, asset);
  return true;
}

const AsfHeader& CWMVReader::Measure() {
  const ErrorSilencer silence;
  const media::Movie* movie = movie_->OpenMovie();
  if (!movie) return header_;
  const media::MovieInfo& info = movie->info();
  correct(header_.duration, info.duration);
  correct(header_.bitRate, info.bitRate);
  correct(header_.width, info.size.width);
  correct(header_.height, info.size.height);
  correct(header_.video.frameRate, info.frameRate);
  if (const auto* video = info.firstTrack(media::TrackKind::kVideo)) correct(header_.video.bitRate, video->bitRate);
  if (const auto* sound = info.firstTrack(media::TrackKind::kSound)) {
    correct(header_.audio.bitRate, sound->bitRate);
    correct(header_.sampleRate, sound->sampleRate);
    correct(header_.channels, sound->channels);
  }
  return header_;
}

CInterfacePtr<IPixmap> CWMVReader::GrabFrame(int32_t seconds, media::Size box) {
  const ErrorSilencer silence;
  if (media::Movie* movie = movie_->OpenMovie()) {
    if (auto frame = ThumbnailFrame(*movie, seconds, box)) return makeObject<CGWorldPixmap>(std::move(*frame));
  }
  return blackFrame({header_.width, header_.height}, box);
}

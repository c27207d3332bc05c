/*
 * Opens the container of a scene as a movie and narrows it to the frames of that scene. Create
 * does everything in order: find the container, open source and movie, set the segment, and only
 * then hand out the interface.
 */
#include "plugins/stores/video/filter/scene_movie.h"

#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/store/read_only_asset.h"

HRESULT CMPEG_QTMovie::Create(IAssetAccess* scene, const VideoScene& range, void** object) {
  const auto inner = queryInterface<IAssetAccessInAsset>(scene);
  CInterfacePtr<IAssetAccess> container;
  const auto movie = makeObject<CMPEG_QTMovie>();
  // Each step needs the one before it. On a failure the half-made object is released and the
  // caller gets E_FAIL.
  const bool isOpen = inner && SUCCEEDED(inner->GetContainerAsset(container.out())) && movie->Open(container, range);
  return isOpen ? movie->QueryInterface(IQuickTimeMovie::kIID, object) : E_FAIL;
}

bool CMPEG_QTMovie::Open(IAssetAccess* container, const VideoScene& range) {
  // Kept in a member because the movie reads from it. It is declared before movie_, so it is
  // destroyed after it.
  source_ = StreamSource::open(unwrapped(container));
  if (!source_) return false;
  CXString extension = filter::extensionOf(container);
  extension.toLower();
  auto opened = media::Movie::open(*source_, extension.toUtf8());
  if (!opened) return false;
  movie_ = std::move(*opened);
  // Both ends lie within their frames, since at a border the neighbour may show.
  const double middle = range.frameRate > 0 ? 0.5 / range.frameRate : 0;
  // At 25 frames a second, half a frame is 0.02 s, and both ends move later by that much. An
  // unknown rate of 0 moves nothing.
  movie_->setActiveSegment({range.timeOf(range.first) + middle, range.timeOf(range.last) + middle});
  return true;
}

// The movie stays owned by this object, so the pointer is valid only as long as the object lives.
HRESULT CMPEG_QTMovie::GetMovie(media::Movie** movie) {
  *movie = movie_.get();
  return toResult(movie_ != nullptr);
}

// The video of a scene, opened so that only the scene plays.
#pragma once

#include "interfaces/plugins/movie_object.h"
#include "platform/com/com_object.h"
#include "platform/media/movie.h"
#include "plugins/stores/video/scenes/video_scene.h"

struct IAssetAccess;

class CMPEG_QTMovie final : public ComObject<IQuickTimeMovie> {
 public:
  static HRESULT Create(IAssetAccess* scene, const VideoScene& range, void** object);

  /// Null until the movie is opened.
  HRESULT GetMovie(media::Movie** movie) override;

 private:
  bool Open(IAssetAccess* container, const VideoScene& range);

  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;  ///< Reads source_.
};

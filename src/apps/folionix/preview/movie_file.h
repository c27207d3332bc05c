// The file that stands behind a movie or sound asset: its own, its container's, or a copy that goes with the object.
// One thread at a time.
#pragma once

#include <memory>
#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/media/movie.h"

struct IAssetStoreMgr;

class MovieFile {
 public:
  /// Seconds.
  struct Range {
    double start = 0;
    double stop = 0;
  };

  /// By its extension or its first bytes.
  static bool isMovie(IAssetAccess* asset);
  /// Null when it cannot be played. `stores` makes the copy; without it only local files open.
  static std::unique_ptr<MovieFile> open(IAssetAccess* asset, IAssetStoreMgr* stores);
  ~MovieFile();

  const media::Movie& movie() const { return *movie_; }
  /// Of a scene.
  const std::optional<Range>& range() const { return range_; }

 private:
  MovieFile() = default;

  std::optional<osFileSpec> findPath(IAssetAccess* asset, IAssetStoreMgr* stores);

  CInterfacePtr<IAssetAccess> tempCopy_;
  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;
  std::optional<Range> range_;
};

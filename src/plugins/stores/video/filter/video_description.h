// Gathers what a record says about a video. Nothing here uses the asset or the host, so it may be done ahead of time,
// on any thread.
#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "interfaces/catalog/asset_information.h"
#include "plugins/sdk/media/movie_summary.h"
#include "plugins/sdk/video/video_reader.h"
#include "plugins/stores/video/filter/filter_video.h"

struct VideoDescription {
  struct Value {
    GUID field;
    std::variant<double, int32_t, CXString> value;
  };

  void storeIn(IAssetInformation* record) const;

  std::vector<Value> values;
  CInterfacePtr<IPixmap> thumbnail;
  /// Of what the media layer has opened.
  std::optional<MovieSummary> summary;
};

struct ThumbnailWish {
  double seconds = 0;
  media::Size box;
};

/// Nothing when the file is no such video after all. Without a wish there is no thumbnail.
std::optional<VideoDescription> DescribeVideo(CVideoReader& reader, const FilterVideo& video,
                                              const std::optional<ThumbnailWish>& wish);

/// The picture at that time in a video that the filter decodes by itself. Null for all others.
CInterfacePtr<IPixmap> DecodeStillFrame(CVideoReader& reader, const FilterVideo& video, double seconds);

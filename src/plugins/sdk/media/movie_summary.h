// What a filter has learnt from a movie. It stays with the record, so that the media filter, which adds the
// annotations, need not open the file again.
#pragma once

#include <array>
#include <string>

#include "platform/media/movie.h"

struct IAssetAccess;
struct IAssetInformation;

struct MovieSummary {
  explicit MovieSummary(const media::Movie& movie);

  const std::string& annotation(media::Annotation which) const { return annotations[static_cast<size_t>(which)]; }

  media::Size size;
  double duration = 0;  ///< Seconds.
  std::array<std::string, static_cast<size_t>(media::Annotation::kSoftware) + 1> annotations;
};

void LeaveMovieSummary(IAssetInformation* record, IAssetAccess* asset, const MovieSummary& summary);
/// Null when no filter has opened that asset for this record. It stays with the record.
const MovieSummary* FindMovieSummary(IAssetInformation* record, IAssetAccess* asset);

/*
 * Fetches a frame for a movie and checks for blackness only at the very start.
 */
#include "plugins/sdk/media/movie_thumbnail.h"

#include <algorithm>

namespace {

bool isBlack(const media::Picture& picture) {
  constexpr uint8_t kDarkest = 16;
  return std::ranges::all_of(picture.pixels, [](uint8_t sample) { return sample <= kDarkest; });
}

}  // namespace

media::Result<media::Picture> ThumbnailFrame(media::Movie& movie, double seconds, media::Size box) {
  if (seconds > movie.info().duration) seconds = 0;
  auto frame = movie.frameAt(seconds, box);
  // A later time that was asked for stands, black or not, and an error is passed on.
  if (seconds > 0 || !frame || !isBlack(*frame)) return frame;
  auto poster = movie.poster(box);
  // Without a poster, the black frame still serves.
  return poster ? std::move(poster) : std::move(frame);
}

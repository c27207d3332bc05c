/*
 * Moves a zoom along a fixed row of steps and works out the zoom at which a movie fits a room.
 * Fitting first takes the ratio of room to movie, then lets the preferences veto enlarging or
 * reducing, in which case the movie keeps its actual size.
 */
#include "apps/folionix/preview/movie_zoom.h"

#include "services/preferences/application_preferences.h"

namespace {

// Must stay in ascending order, as larger() and smaller() search it by halves.
constexpr MovieZoom kSteps[] = {kSmallestMovieZoom, {1, 2}, {3, 4}, {1, 1}, {2, 1}, kLargestMovieZoom};

MovieZoom limited(MovieZoom zoom, bool mayEnlarge, bool mayReduce) {
  // 2/1 without leave to enlarge becomes 1/1, while 1/2 then still passes if reducing is allowed.
  return (zoom > MovieZoom() ? mayEnlarge : mayReduce) ? zoom : MovieZoom();
}

}  // namespace

std::optional<MovieZoom> MovieZoom::larger() const {
  // Strictly above, so 1/1 goes to 2/1 and 2/3, between two steps, to 3/4.
  const auto step = std::ranges::upper_bound(kSteps, *this);
  return step == std::end(kSteps) ? std::nullopt : std::optional(*step);
}

std::optional<MovieZoom> MovieZoom::smaller() const {
  const auto step = std::ranges::lower_bound(kSteps, *this);
  return step == std::begin(kSteps) ? std::nullopt : std::optional(*(step - 1));
}

CXString MovieZoom::text() const { return CXString::fromNumber(scaled(100)) + '%'; }

MovieZoom fittedZoom(const tPreviewPreferencesRec& preferences, gui::Size movie, gui::Size room,
                     std::optional<int32_t> previewSize) {
  // Also keeps zero out of the denominators below.
  if (movie.width <= 0 || movie.height <= 0) return {};
  // A room without width counts as one pixel, so the zoom never becomes zero.
  const MovieZoom byWidth{std::max(room.width, 1), movie.width};
  const MovieZoom byHeight{std::max(room.height, 1), movie.height};
  const auto toLongerSide = [&](int32_t side) {
    return side > 0 ? MovieZoom{side, std::max(movie.width, movie.height)} : MovieZoom();
  };
  switch (static_cast<MovieFit>(preferences.imageSize)) {
    case MovieFit::kWhole:
      return limited(std::min(byWidth, byHeight), preferences.fitEnlargeSmaller, preferences.fitReduceBigger);
    case MovieFit::kWidth:
      return limited(byWidth, preferences.widthEnlargeSmaller, preferences.widthReduceBigger);
    case MovieFit::kHeight:
      return limited(byHeight, preferences.heightEnlargeSmaller, preferences.heightReduceBigger);
    case MovieFit::kPixels:
      return toLongerSide(preferences.otherSize);
    case MovieFit::kPreviewSize:
      return toLongerSide(previewSize.value_or(0));
    default:
      return {};
  }
}

void chooseFit(tPreviewPreferencesRec& preferences, MovieFit fit) {
  preferences.imageSize = static_cast<int32_t>(fit);
  if (fit == MovieFit::kWhole) preferences.fitEnlargeSmaller = preferences.fitReduceBigger = true;
  if (fit == MovieFit::kWidth) preferences.widthEnlargeSmaller = preferences.widthReduceBigger = true;
  if (fit == MovieFit::kHeight) preferences.heightEnlargeSmaller = preferences.heightReduceBigger = true;
}

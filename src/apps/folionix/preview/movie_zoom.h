// The scale at which a movie is shown, its steps, and how a movie is fitted into a view. Plain values.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "platform/gui/types.h"

struct tPreviewPreferencesRec;

struct MovieZoom {
  static constexpr int32_t kMostTimes = 4;

  int32_t numerator = 1;
  int32_t denominator = 1;

  /// By value: 2/4 equals 1/2.
  std::strong_ordering operator<=>(const MovieZoom& other) const {
    return int64_t{numerator} * other.denominator <=> int64_t{other.numerator} * denominator;
  }
  bool operator==(const MovieZoom& other) const { return std::is_eq(*this <=> other); }

  int32_t scaled(int32_t length) const { return static_cast<int32_t>(int64_t{length} * numerator / denominator); }
  gui::Size scaled(gui::Size size) const { return {scaled(size.width), scaled(size.height)}; }
  /// The next step, if there is one.
  std::optional<MovieZoom> larger() const;
  std::optional<MovieZoom> smaller() const;
  /// In whole per cent.
  CXString text() const;
};

inline constexpr MovieZoom kSmallestMovieZoom{1, MovieZoom::kMostTimes};
inline constexpr MovieZoom kLargestMovieZoom{MovieZoom::kMostTimes, 1};

/// The values of tPreviewPreferencesRec::imageSize.
enum class MovieFit : int32_t { kActual = 0, kWhole = 1, kPixels = 2, kWidth = 3, kHeight = 4, kPreviewSize = 5 };

/// `previewSize` is the longer side for MovieFit::kPreviewSize, where the user has set one.
MovieZoom fittedZoom(const tPreviewPreferencesRec& preferences, gui::Size movie, gui::Size room,
                     std::optional<int32_t> previewSize = {});
/// Chooses that way of fitting, with enlarging and reducing allowed.
void chooseFit(tPreviewPreferencesRec& preferences, MovieFit fit);

// Lossless transformation of a JPEG picture as it is shown, that is with its Exif orientation applied. No state.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/pixels/jpeg_utilities.h"
#include "base/pixels/pixel_map.h"

/// The one transformation that has the effect of `first` followed by `second`.
JpegTransform composeTransforms(JpegTransform first, JpegTransform second);

/// Turns the pixels where nothing is lost by it, also of what follows the picture in the file and of the names that
/// people have in it or in the XMP files beside it, and else only the mark that tells how to show them. Bad data fail
/// without an error report.
std::optional<std::vector<uint8_t>> transformShownPicture(std::span<const uint8_t> jpeg, JpegTransform transform,
                                                          std::string_view xmpBeside = {});

struct PixelSize {
  int32_t width = 0;
  int32_t height = 0;
};

/// The size of the upright picture.
std::optional<PixelSize> shownSize(std::span<const uint8_t> jpeg);

bool transformPixels(PixelMap& picture, JpegTransform transform);

/// The upright picture, reduced towards a size that is enough. Without pixels for bad data.
OwnedPixelMap shownPicture(std::span<const uint8_t> jpeg, int32_t wantedSide);

// Lossless transformation of a JPEG picture as it is shown, that is with its Exif orientation applied. No state.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/pixels/jpeg_utilities.h"

/// The one transformation that has the effect of `first` followed by `second`.
JpegTransform composeTransforms(JpegTransform first, JpegTransform second);

/// The result is upright: its orientation tag, if it has one, is 1. Bad data fail without an error report.
std::optional<std::vector<uint8_t>> transformShownPicture(std::span<const uint8_t> jpeg, JpegTransform transform);

// Geometric and tonal operations that change a pixel map in place. A failure leaves the map as it was.
#pragma once

#include "base/pixels/pixel_map.h"
#include "interfaces/pixmap/pixmap_operations.h"

bool upmFlipPixelMap(PixelMap& map, bool horizontal, bool vertical);
/// Clockwise; -1 is three quarter turns. A map that is not square gets a new, unlocked handle.
bool upmRotatePixelMap(PixelMap& map, int32_t quarterTurns);
/// Keeps the part of the rectangle that lies inside, with rows padded to 32 bits. False for a corner
/// outside the map, and for depth 4.
bool upmCropPixelMap(PixelMap& map, uint32_t left, uint32_t top, uint32_t width, uint32_t height);

/// The mean luminance (0 is black), and the mean absolute deviation from it.
bool upmMeasurePixelMap(const PixelMap& map, int32_t& mean, int32_t& deviation);
/// Stretches the contrast to the full range.
bool upmOptimizePixelMap(PixelMap& map);
/// Blurs or sharpens.
bool upmFilterPixelMap(PixelMap& map, const PixelFilterParams& params);

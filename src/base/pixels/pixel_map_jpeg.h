// Pixel maps from and to JPEG data. Bad data fail without an error report. Safe on any thread.
#pragma once

#include <functional>
#include <span>

#include "base/pixels/pixel_map.h"

/// Decodes at the smallest of the scales 1, 1/2, 1/4 and 1/8 that still covers the wanted width or
/// height (0: no wish). Grey gives depth 8, colour 24, and CMYK 32 with the inks as the file has them.
bool upmNewPixelMapFromJPEG(std::span<const uint8_t> jpeg, RowAlignment alignment, int32_t wantedWidth,
                            int32_t wantedHeight, PixelMap& map);
/// The same, but CMYK is converted to 24-bit colour.
bool upmNewDisplayPixelMapFromJPEG(std::span<const uint8_t> jpeg, RowAlignment alignment, int32_t wantedWidth,
                                   int32_t wantedHeight, PixelMap& map);

/// Replaces the content of `jpeg`. Only for depths 8 and 24. The quality runs from 0 to 100.
bool upmPixelMapToJPEG(const PixelMap& map, int32_t quality, Handle jpeg);

/// Receives the encoded bytes piece by piece, and answers false to give up.
using JpegWriteProc = std::function<bool(std::span<const uint8_t>)>;
/// For a map of any depth.
bool upmPixelMapToJPEGStream(const PixelMap& map, int32_t quality, const JpegWriteProc& write);

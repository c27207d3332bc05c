// Pictures for tests, made and judged by outside programs.
#pragma once

#include <string>
#include <vector>

#include "base/pixels/pixel_map.h"

/// Runs a program, and throws when it fails.
void runTool(const std::vector<std::string>& arguments);

/// Runs ImageMagick with these blank-separated arguments, and answers the file that it writes in `format`.
std::vector<uint8_t> makePicture(const std::string& arguments, const std::string& format);
/// The same, with the picture `input` before the arguments.
std::vector<uint8_t> convertPicture(ByteSpan input, const std::string& arguments, const std::string& format);

/// Arguments for a picture whose quadrants are red, green (top right), blue and white.
std::string quadrantArguments(int width, int height);

/// A map with byte-aligned rows, which is colour above depth 8. Missing bytes are zero.
OwnedPixelMap makePixelMap(int32_t width, int32_t height, int32_t depth, const std::vector<uint8_t>& bytes = {});
/// The map's rows without their padding.
std::vector<uint8_t> packedBytes(const PixelMap& map);

/// The largest difference between two runs of samples; 256 when their lengths differ.
int largestDifference(ByteSpan a, ByteSpan b);

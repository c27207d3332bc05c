// PNG data without decoding its pixels.
#pragma once

#include <cstdint>
#include <span>

struct IDataStream;

bool pngIsPNGBuffer(std::span<const uint8_t> bytes);
bool pngIsPNGStream(IDataStream* stream);

/// The depth is 8 for grey and palette pictures, else 24. False when any chunk is cut off.
bool pngGetInfoBuffer(std::span<const uint8_t> bytes, int32_t& width, int32_t& height, int32_t& depth, bool& isColor);

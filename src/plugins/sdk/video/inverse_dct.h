// The transform of 8 by 8 samples that MPEG-1, MPEG-2 and H.263 share.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

inline constexpr size_t kBlockSide = 8;
inline constexpr size_t kBlockSamples = kBlockSide * kBlockSide;

/// Row by row.
using DctBlock = std::array<int16_t, kBlockSamples>;

/// From each place in the order of the zig-zag scan to its place in the block.
extern const std::array<uint8_t, kBlockSamples> kZigZag;

/// The results are not limited to what samples can be.
DctBlock InverseDct(const DctBlock& coefficients);

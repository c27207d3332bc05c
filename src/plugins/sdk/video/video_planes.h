// A decoded picture before its colours are converted: samples of 16 bits, not yet limited to 0 to 255, in whole
// macroblocks. The colour planes are as large as the luminance.
#pragma once

#include <array>
#include <cstdlib>
#include <memory>

#include "plugins/sdk/video/inverse_dct.h"

/// More pixels than this are the mark of a damaged header.
inline constexpr uint64_t kMostDecodedPixels = 1 << 24;
inline constexpr uint32_t kMacroblockSide = 16;

struct VideoPlanes {
  struct Free {
    void operator()(int16_t* samples) const { std::free(samples); }
  };

  uint32_t width = 0;  ///< Also the length of a row.
  uint32_t height = 0;
  std::array<std::unique_ptr<int16_t[], Free>, 3> samples;  ///< Y, Cb, Cr.

  /// Clears them. False, with nothing allocated, for a size that no picture has.
  bool reset(uint64_t newWidth, uint64_t newHeight) {
    *this = {};
    if (newWidth == 0 || newHeight == 0 || newWidth > kMostDecodedPixels / newHeight) return false;
    // These zeros take no memory before they are touched, whatever size a damaged header claims.
    for (auto& plane : samples) {
      plane.reset(static_cast<int16_t*>(std::calloc(newWidth * newHeight, sizeof(int16_t))));
      if (!plane) return false;
    }
    width = static_cast<uint32_t>(newWidth);
    height = static_cast<uint32_t>(newHeight);
    return true;
  }

  /// Puts a block at a place that lies in the planes, each sample as often as `across` and `down` say.
  void store(const DctBlock& block, size_t plane, uint32_t x, uint32_t y, uint32_t across, uint32_t down) {
    int16_t* row = samples[plane].get() + size_t{y} * width + x;
    for (uint32_t line = 0; line < kBlockSide * down; ++line, row += width) {
      const int16_t* source = block.data() + line / down * kBlockSide;
      for (uint32_t column = 0; column < kBlockSide * across; ++column) row[column] = source[column / across];
    }
  }
};

constexpr uint32_t wholeMacroblocks(uint32_t pixels) { return (pixels + kMacroblockSide - 1) / kMacroblockSide; }

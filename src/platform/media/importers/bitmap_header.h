// The headers of Windows bitmaps, which are told apart by the size that they start with.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace media::bitmap_header {

enum Size : uint32_t { kCore = 12, kShortOs2 = 16, kInfo = 40, kV2 = 52, kV3 = 56, kOs2 = 64, kV4 = 108, kV5 = 124 };

constexpr bool isSize(uint32_t size) {
  constexpr std::array kSizes{kCore, kShortOs2, kInfo, kV2, kV3, kOs2, kV4, kV5};
  return std::ranges::find(kSizes, size) != kSizes.end();
}

}  // namespace media::bitmap_header

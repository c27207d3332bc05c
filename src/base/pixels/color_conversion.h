// CMYK and Lab pixels as RGB, without colour profiles. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "platform/com/hresult.h"

enum class ColorPixelType : int32_t {
  /// Four bytes of ink; 0 is none.
  kCmyk = 4,
  /// Three bytes: lightness from 0 to 255, then a and b plus 128.
  kLab = 5,
};

/// Writes R, G and B; `rgb` may be the source. Another type leaves it untouched. Always S_OK.
HRESULT colorConvertPixelToRGB(ColorPixelType type, const uint8_t* source, uint8_t* rgb);

// Pictures on buttons and in front of rows. Any thread.
#pragma once

#include <cstdint>
#include <span>

#include "platform/gui/image.h"

namespace gui {

/// From a PNG file that holds `scale` pixels for each logical one. Null when it is none.
Image decodeSymbol(std::span<const uint8_t> file, double scale);

/// A symbol that was drawn for a light background, with its greys turned round. Colours stay.
Image symbolForDarkBackground(const Image& symbol);

}  // namespace gui

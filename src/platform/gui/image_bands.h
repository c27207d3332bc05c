// Builds a large image from bands of rows, so that its source need not be held whole beside it. Any thread.
#pragma once

#include <functional>

#include "platform/gui/image.h"

namespace gui {

/// `band` gives an opaque image of the whole width and of `rows` rows. Null when a band is, or memory is short.
Image imageFromBands(Size size, const std::function<Image(int32_t top, int32_t rows)>& band);

}  // namespace gui

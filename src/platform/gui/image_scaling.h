// Reduces images by averaging, where drawing one smaller only samples it. Any thread.
#pragma once

#include "platform/gui/image.h"

namespace gui {

/// `size` counts stored pixels. Null when memory is short.
Image resampled(const Image& image, Size size);

}  // namespace gui

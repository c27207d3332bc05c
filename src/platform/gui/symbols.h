// Pictures on buttons and in front of rows. Any thread.
#pragma once

#include "platform/gui/image.h"

namespace gui {

/// A symbol that was drawn for a light background, with its greys turned round. Colours stay.
Image symbolForDarkBackground(const Image& symbol);

}  // namespace gui

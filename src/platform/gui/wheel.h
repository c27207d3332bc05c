// How far the mouse wheel scrolls. Main thread only.
#pragma once

#include <cstdint>

namespace gui {

/// Lines of text for each notch, as the user has set it.
int32_t wheelScrollLines();

}  // namespace gui

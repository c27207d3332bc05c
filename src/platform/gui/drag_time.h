// When the mouse moved what is being dragged. Main thread only.
#pragma once

#include <chrono>
#include <optional>

namespace gui {

/// When the mouse was where a drag of this program now is. The movement may have waited since. Null where only the
/// system knows.
std::optional<std::chrono::steady_clock::time_point> timeOfDragMove();

}  // namespace gui

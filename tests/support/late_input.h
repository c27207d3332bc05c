// Input that has waited for a busy program.
#pragma once

#include <chrono>

#include "platform/gui/types.h"

namespace gui {
class Widget;
}

/// Clicks at a point of the widget, as if the user had done so at that time.
void clickLate(gui::Widget& widget, gui::Point point, std::chrono::steady_clock::time_point when,
               bool withShift = false);

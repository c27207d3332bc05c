// Input that has waited for a busy program.
#pragma once

#include <chrono>

#include "platform/gui/types.h"

namespace gui {
class Widget;
}

/// Now, with a pause before and behind it, since the system gives the time of a click only in whole milliseconds.
std::chrono::steady_clock::time_point momentOfClick();

/// Clicks at a point of the widget, as if the user had done so at that time.
void clickLate(gui::Widget& widget, gui::Point point, std::chrono::steady_clock::time_point when,
               bool withShift = false);

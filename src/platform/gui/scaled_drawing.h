// Drawing at another size, as when what is laid out in screen pixels goes onto paper.
#pragma once

#include "platform/gui/port.h"

namespace gui {

/// Runs `draw` with a port whose (0, 0) lies at `corner` of `port`, and whose unit is `factor` of that one's.
void drawScaled(Port& port, Point corner, double factor, const std::function<void(Port&)>& draw);

}  // namespace gui

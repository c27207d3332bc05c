// The measures of the screens. Main thread only; each of these starts Qt.
#pragma once

#include "platform/gui/types.h"

namespace gui {

/// The part of the main screen that panels leave free.
Rect workArea();
/// The same of the screen that shows most of `frame`. The main one, when none shows any of it.
Rect workAreaAround(const Rect& frame);
Size mainScreenSize();
/// Of all screens together.
Size virtualScreenSize();
/// Device pixels for each logical one, on the main screen.
double screenScale();
int32_t screenDepth();
/// As the desktop is set up for text.
int32_t verticalDotsPerInch();
int32_t titleBarHeight();
/// The largest content of a window that needs no scroll bars on a screen with that work area.
Size contentRoomOn(Size workArea);

}  // namespace gui

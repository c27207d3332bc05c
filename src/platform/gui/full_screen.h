// Lets a top-level window take a whole screen. Main thread only.
#pragma once

namespace gui {

class WindowShell;

/// Takes effect when the window is shown. It is the screen on which the window's owner lies.
void coverScreen(WindowShell& window);

}  // namespace gui

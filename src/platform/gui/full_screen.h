// Main thread only.
#pragma once

namespace gui {

class WindowShell;

/// Shows a top-level window over the whole of the main screen, panels included, and gives it the keyboard.
void showFullScreen(WindowShell& window);

}  // namespace gui

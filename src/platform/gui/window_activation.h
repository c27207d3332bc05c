// For a window that appears while the user is busy in another. Main thread only.
#pragma once

namespace gui {

class WindowShell;

/// From now on the window gets the keyboard only by a click or by `activate`, not by being shown.
void setShownWithoutActivating(WindowShell& shell);

/// Brings the message or file dialog that waits for an answer, if there is one, before the other windows.
void raiseOpenQuestion();

}  // namespace gui

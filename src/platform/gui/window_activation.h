// For a window that appears while the user is busy in another. Main thread only.
#pragma once

namespace gui {

class WindowShell;

/// From now on the window gets the keyboard only by a click or by `activate`, not by being shown.
void setShownWithoutActivating(WindowShell& shell);

/// Whether a message or a file dialog waits for an answer. A window that appears now could hide it.
bool isQuestionOpen();

}  // namespace gui

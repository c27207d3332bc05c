// For a window that appears while the user is busy in another. Main thread only.
#pragma once

class QWidget;
class QWindow;

namespace gui {

class WindowShell;

/// From now on the window gets the keyboard only by a click or by `activate`, not by being shown.
void setShownWithoutActivating(WindowShell& shell);

/// Brings the message or file dialog that waits for an answer, if there is one, before the other windows.
void raiseOpenQuestion();

/// For a dialog that is about to be shown. When it closes, it gives the keyboard back to the window that it took it
/// from, and not only once the window manager has seen to it: until then, what is typed would reach nobody.
void giveKeyboardBack(QWindow& dialog);

/// Once the keys that are still on their way to the hidden window have come. Without it, Qt would drop them.
void deleteAfterKeys(QWidget& window);

}  // namespace gui

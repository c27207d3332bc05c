// Input that can't be used while some work goes on. Main thread only.
#pragma once

#include <chrono>
#include <functional>

#include "platform/gui/message.h"

class QWidget;

namespace gui {

/// People look for the next word that long, and go on. They have not seen that anything waits.
inline constexpr std::chrono::seconds kPauseWhileTyping{2};

/// To be called for a dialog that only shows how far some work has come. It takes what presses its buttons; other keys
/// are meant for the window behind it.
void passKeysOn(QWidget* dialog);
/// Whether an input hook was given such a key. `target` is the window whose content is about to get it, which may have
/// opened only after the key was pressed.
bool isForWindowBehind(const Message& keyPress, const QWidget* target);

/// When the user made the input that a hook was given. It may have waited since.
std::chrono::steady_clock::time_point whenMade(const Message& input);

/// Keeps the key or click that an input hook was given, and from now on all that the user does in the program's
/// windows, but for other dialogs and menus. It comes again, in order, once `isBusy` answers false. Clicks that have
/// waited for too long, and behind which nothing was typed, are given up, with a beep. False for keys of other dialogs,
/// which don't wait. What is pressed or closed after `until` doesn't wait either, and all that is kept is given up.
/// Keys still wait while the user types on without a pause.
bool keepForLater(const Message& input, std::function<bool()> isBusy,
                  std::chrono::steady_clock::time_point until = std::chrono::steady_clock::time_point::max());
/// To be called when what it was meant for has gone.
void giveUpKeptInput();
/// How long that is: half a minute, unless a test has less time.
void setLongestWait(std::chrono::milliseconds time);

/// Has a window close once `isBusy` answers false, and behind all that is kept. False when nothing is in the way, so
/// that the caller can do it now.
bool closeInTurn(const QWidget* window, std::function<bool()> isBusy);
/// Whether something is kept that will soon have its turn. While another program has the keyboard, nothing will, unless
/// this one is unattended.
bool hasKeptInput();
/// The same, also while it waits for the user to come back to this program.
bool isInputKept();
/// Once the program has been told to end, nobody comes back to what he has typed, nor answers a question, and it must
/// not wait for that.
void setUnattended(bool unattended);
bool isUnattended();

}  // namespace gui

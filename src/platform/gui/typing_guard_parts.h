// What the event loop tells the typing guards. For this folder only.
#pragma once

#include <functional>

class QEvent;
class QObject;

namespace gui {

/// Sees every event of a window before anybody else. True when it must not go on.
bool guardWindowEvent(QObject* window, QEvent& event);
/// The same for a widget's events, among which are those of input methods.
bool guardWidgetEvent(QObject* widget, QEvent& event);

/// Whether a question has taken the keyboard from a text field. That is still given what was being composed.
bool isTextBehindQuestion();
/// Whether keys that came while a question was open have still to reach a text field.
bool hasWaitingKeys();
/// Whether it is such a key on its way there.
bool isReplayed(const QEvent& event);
/// Sends it once more, before the others that wait, when `isBusy` answers false.
void replayAfter(std::function<bool()> isBusy, const QEvent& event);

/// Whether a timer or posted work is running, and not what the user has just done.
bool runsByItself();
/// Makes the event loop call the functions above.
void watchEvents();

}  // namespace gui

// What the event loop tells the typing guards. For this folder only.
#pragma once

#include <deque>
#include <functional>
#include <memory>

class QEvent;
class QKeyEvent;
class QMouseEvent;
class QObject;
class QWidget;
class QWindow;

namespace gui {

/// Sees every event of a window before anybody else. True when it must not go on.
bool guardWindowEvent(QObject* window, QEvent& event);
/// The same for a widget's events, among which are those of input methods.
bool guardWidgetEvent(QObject* widget, QEvent& event);

/// Whether a question has taken the keyboard from a text field. That is still given what was being composed.
bool isTextBehindQuestion();
bool isQuestion(const QObject& window);
/// Whether all questions have opened only after that press, and so without the user's having seen them, or have got
/// their answer before it. One that repeats the press before a question was only impatient, and doesn't count.
bool isOutsideQuestions(const QMouseEvent& press);
bool isAnyQuestionOpen();
/// Whether keys that came while a question was open have still to reach a text field.
bool hasWaitingKeys();
/// Whether a text field has the keyboard, or is getting it back, so that they need no click into another.
bool hasTextForWaitingKeys();
/// What waits for that, which then waits elsewhere.
std::deque<std::unique_ptr<QEvent>> takeWaitingKeys();
/// The window that has the keyboard. When the program is unattended, this makes it the one that had it last, though
/// another program has the keyboard.
QWindow* findKeyboardWindow();
/// Whether it is such a key on its way there.
bool isReplayed(const QEvent& event);
/// Whether one is on its way.
bool isReplaying();
/// Has a key press, or a text from an input method, wait for a text field to get the keyboard.
void keepForText(const QEvent& event);
/// To be called for a click that an open question keeps from its place. What is typed behind it must not go to the text
/// field that had the keyboard, unless that is the place.
void noteVainClick(const QMouseEvent& press, const QWidget& place);
/// Gives key presses, and texts from input methods, to the text field that has the keyboard.
void replayTexts(std::deque<std::unique_ptr<QEvent>> texts);
/// Whether what has waited has to wait on. A command may open a question or load other texts, and would end in the
/// middle the syllable that an input method is composing. So does a click into a text.
bool waitsForSyllable(const QEvent& event);
/// To be called for a key that is kept for later. Whoever goes on typing does not answer the window that is open.
void noteNoAnswer(const QKeyEvent& key);
/// Sends it once more, before the others that wait, when `isBusy` answers false.
void replayAfter(std::function<bool()> isBusy, const QEvent& event);

/// Whether a timer or posted work is running, and not what the user has just done.
bool runsByItself();
/// How many loops run inside each other, Qt's own ones included.
int loopDepth();
/// Makes the event loop call the functions above.
void watchEvents();

}  // namespace gui

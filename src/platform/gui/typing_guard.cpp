#include "platform/gui/typing_guard.h"

#include <QtGui/qevent.h>

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QInputMethod>
#include <QPointer>
#include <QScopedValueRollback>
#include <QStyleHints>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "platform/gui/composed_keys.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/held_input.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard_parts.h"

namespace gui {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// So long a window that has opened by itself takes no keys.
constexpr auto kDeafTime = 1000ms;
/// What a command leaves to posted work or to a timer follows it that soon.
constexpr auto kCommandEcho = 250ms;
/// Whoever types pauses at least that long before answering.
constexpr auto kAnswerPause = 500ms;
/// Whoever double-clicks slowly takes up to that long. Nobody has read a question by then.
constexpr auto kSlowDoubleClick = 900ms;
/// What an input method hands over once more follows that soon.
constexpr auto kComposedEcho = 250ms;
/// Whoever makes such a pause in the middle of a syllable has finished it. People look for a key now and then.
constexpr auto kSyllablePause = 1500ms;
/// Between two syllables it has nothing to show for a moment, and hands over the first one before it shows the next.
constexpr auto kComposedStep = 30ms;
/// No input method takes longer to say what it makes of a key, unless it has no use for it and says nothing.
constexpr auto kLongestAnswer = 500ms;
/// Window managers take a moment to hand the keyboard back. What keeps the program busy meanwhile, such as a save over
/// a slow line, delays the checks, and so doesn't count.
constexpr auto kFocusCheck = 10ms;
constexpr int kMostFocusChecks = 200;

struct MousePress {
  QPoint place;
  qint64 time = 0;
};

struct Guarded {
  const TypingGuard* guard;
  QPointer<const QWidget> window;
  bool asks;
  bool byItself;
  /// Whether it has taken the keyboard from a text field.
  bool overText;
  Clock::time_point opened;
  /// No key answers earlier.
  Clock::time_point answersFrom;
  /// When the last key went down that was no answer, by the system's time.
  qint64 lastTyped;
  MousePress pressBefore;
  std::function<bool()> isAnswered;
  /// Whether somebody has clicked a text behind it, and so goes on to type without having seen it.
  bool isUnseen = false;
  /// Whether somebody has clicked another place behind it, for which he goes on to type.
  bool isPassedBy = false;
};

Clock::time_point gLastKey;
/// By the system's time, as keys may have to wait for the program.
qint64 gLastKeyPress = 0;
/// The last click or key that typed nothing.
Clock::time_point gLastCommand;
/// Where somebody types, and when he last did so or went on to the next text.
QPointer<const QWidget> gTypingWindow;
Clock::time_point gLastTyping;
MousePress gLastPress;
Clock::time_point gTimeOfPress;
Clock::time_point gTimeOfMouseMove;
/// The window that last had the keyboard, apart from the guarded ones.
QPointer<QWidget> gWorkWindow;
bool gIsUnattended = false;
std::vector<Guarded> gGuarded;

/// Key presses, and texts from input methods, that wait for a text field.
std::deque<std::unique_ptr<QEvent>> gWaiting;
/// The one that is on its way now.
const QEvent* gReplayed = nullptr;
bool gReplayHasBegun = false;
int gFocusChecksLeft = 0;
/// After a question, the keyboard is on its way back to a text field for that many checks at most.
int gReturnChecksLeft = 0;
/// Whether a click into a text field is on its way, so that what is typed behind it is meant for that.
bool gIsClickForText = false;
bool gIsFinishing = false;
/// What an input method is composing.
QString gComposing;
/// Whether that was begun behind a question or behind keys that wait, and so belongs behind them.
bool gComposesForLater = false;
Clock::time_point gLastComposed;
/// Since when an input method is being asked about a key. Until it answers, nobody else knows of that.
Clock::time_point gAskedSince;
/// What the first of them waits for, since it could not be used at its first try.
std::function<bool()> gWork;

Guarded* guardedWindowOf(const QWidget* widget) {
  const QWidget* const window = widget ? widget->window() : nullptr;
  const auto found = std::ranges::find_if(gGuarded, [window](const Guarded& each) { return each.window == window; });
  return window && found != gGuarded.end() ? &*found : nullptr;
}

Guarded* questionOverText() {
  const auto found = std::ranges::find_if(gGuarded, &Guarded::overText);
  return found == gGuarded.end() ? nullptr : &*found;
}

/// Whether the answer has been given, though the question still keeps input from the windows behind it.
bool isAnswered(const Guarded& question) {
  return question.asks && question.window &&
         (!question.window->isVisible() || (question.isAnswered && question.isAnswered()));
}

const QWidget* widgetOf(const QObject* window) {
  const auto isOf = [window](const QWidget* widget) { return widget->windowHandle() == window; };
  const QWidgetList all = QApplication::topLevelWidgets();
  const auto found = std::ranges::find_if(all, isOf);
  return found == all.end() ? nullptr : *found;
}

/// Only what can be edited asks for input methods.
bool takesText(const QWidget* widget) { return widget && widget->testAttribute(Qt::WA_InputMethodEnabled); }

/// Has Qt ask again whether what is typed goes to input methods.
void updateComposing() {
  if (QGuiApplication::focusObject()) QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

/// Sees input when the system hands it over. What was typed while the program was busy goes to input methods, or past
/// them, before the program has handled the click in front of it.
class InputWatch final : public QAbstractNativeEventFilter {
 public:
  InputWatch() { qApp->installNativeEventFilter(this); }

 private:
  bool nativeEventFilter(const QByteArray& type, void* event, qintptr*) override {
    constexpr uint8_t kTypeBits = 0x7F;
    constexpr uint8_t kKeyPress = 2;
    constexpr uint8_t kButtonPress = 4;
    constexpr uint8_t kOfExtension = 35;
    constexpr size_t kExtensionType = 8;
    constexpr size_t kButton = 1;
    constexpr size_t kExtensionButton = 16;
    if (type != "xcb_generic_event_t") return false;
    const auto* const bytes = static_cast<const uint8_t*>(event);
    const uint8_t code = bytes[0] & kTypeBits;
    if (code == kKeyPress) gAskedSince = Clock::now();
    const bool isOfExtension = code == kOfExtension && bytes[kExtensionType] == kButtonPress;
    const uint8_t button = bytes[isOfExtension ? kExtensionButton : kButton];
    if ((code == kButtonPress || isOfExtension) && !isWheel(button)) notePress();
    return false;
  }

  /// To the system, each of its steps is a button that is pressed. It moves no keyboard.
  static bool isWheel(uint8_t button) { return button >= 4 && button <= 7; }

  static void notePress() {
    const QWidget* const target = QApplication::widgetAt(QCursor::pos());
    gIsClickForText = takesText(target) || (target && takesText(target->parentWidget()));
    if (gIsClickForText) updateComposing();
    if (gIsClickForText && !gGuarded.empty() && !guardedWindowOf(target)) gGuarded.back().isUnseen = true;
  }
};

bool isModifier(const QKeyEvent& key) {
  return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

/// Whether the key types something where text can be typed.
bool isTyping(const QKeyEvent& key) {
  const bool isCommand = key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier);
  const bool types = isDeadKey(key) || (!key.text().isEmpty() && key.text().front().isPrint());
  return !isCommand && (types || key.key() == Qt::Key_Backspace);
}

/// Whether it is of use only in a text. A blank also presses buttons.
bool isForText(const QKeyEvent& key) {
  constexpr QKeySequence::StandardKey kEdits[] = {QKeySequence::SelectAll, QKeySequence::Paste, QKeySequence::Cut,
                                                  QKeySequence::Delete};
  return (isTyping(key) && key.key() != Qt::Key_Space) ||
         std::ranges::any_of(kEdits, [&](QKeySequence::StandardKey edit) { return key.matches(edit); });
}

/// Whether it is a command that no question has a use for, such as the one for the next record.
bool isForWindow(const QKeyEvent& key) {
  return key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier) && !key.matches(QKeySequence::Copy);
}

/// Whether somebody may have pressed it to answer a question that did not take it yet.
bool mayBeAnswer(const std::unique_ptr<QEvent>& event) {
  constexpr int kKeys[] = {Qt::Key_Return,  Qt::Key_Enter, Qt::Key_Escape, Qt::Key_Space, Qt::Key_Tab,
                           Qt::Key_Backtab, Qt::Key_Left,  Qt::Key_Right,  Qt::Key_Up,    Qt::Key_Down};
  return event->type() == QEvent::KeyPress && std::ranges::count(kKeys, static_cast<QKeyEvent&>(*event).key()) != 0;
}

qint64 timeOf(const QInputEvent& event) {
  if (event.timestamp() != 0) return static_cast<qint64>(event.timestamp());
  return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now().time_since_epoch()).count();
}

/// Keys and clicks that lead from one text to the next belong to the typing.
void noteWork(bool types) {
  if (types && hasTextForWaitingKeys()) {
    gTypingWindow = gWorkWindow;
  } else if (!isTypingText()) {
    return;
  }
  gLastTyping = Clock::now();
}

void noteInput(const QEvent& event) {
  const bool isKey = event.type() == QEvent::KeyPress;
  // One that has waited says nothing about when the last one was pressed.
  const bool isNew = &event != gReplayed && !HeldInput::instance().isSent(event);
  if (isKey && isNew) gAskedSince = {};
  if (isKey) gLastKey = Clock::now();
  if (isKey && isNew) gLastKeyPress = timeOf(static_cast<const QKeyEvent&>(event));
  if (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick) {
    gTimeOfPress = whenMade(static_cast<const QInputEvent&>(event));
  }
  if (event.type() == QEvent::MouseMove) gTimeOfMouseMove = Clock::now();
  const bool isClick = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonRelease;
  const bool types = isKey && isTyping(static_cast<const QKeyEvent&>(event));
  if (isClick || (isKey && !types)) gLastCommand = Clock::now();
  if (isClick || isKey || event.type() == QEvent::Wheel) noteWork(types);
}

bool isSamePlace(const QPoint& one, const QPoint& other) {
  return (one - other).manhattanLength() <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
}

/// Whether the press belongs to a double click whose first half opened the window.
bool endsEarlierDoubleClick(Guarded* guarded, const QMouseEvent& event) {
  const MousePress press{event.globalPosition().toPoint(), timeOf(event)};
  const MousePress before = guarded ? guarded->pressBefore : gLastPress;
  gLastPress = press;
  if (!guarded) return false;
  const qint64 elapsed = press.time - before.time;
  if (elapsed < 0 || !isSamePlace(press.place, before.place)) return false;
  if (elapsed < QGuiApplication::styleHints()->mouseDoubleClickInterval()) {
    guarded->pressBefore = press;
    return true;
  }
  // This one doesn't put the answer off any further.
  return guarded->asks && elapsed < std::chrono::milliseconds(kSlowDoubleClick).count();
}

/// Whether the window may take the key; if not, it was meant for what the user was typing.
bool takesKey(const Guarded& guarded, const QKeyEvent& key) {
  if (isModifier(key) || (!guarded.byItself && !guarded.overText && !guarded.isUnseen)) return true;
  if (!guarded.byItself && key.modifiers().testFlag(Qt::AltModifier)) return true;
  const bool isForButton = key.key() == Qt::Key_Escape || key.modifiers().testFlag(Qt::AltModifier);
  if (!guarded.asks && guarded.overText && !isForButton) return false;
  if (guarded.overText && isForWindow(key)) return false;
  const qint64 pause = timeOf(key) - guarded.lastTyped;
  const bool isInOneGo = pause >= 0 && pause < std::chrono::milliseconds(kAnswerPause).count();
  return Clock::now() >= guarded.answersFrom && !isInOneGo && !isForText(key);
}

void noteTyping(Guarded& question, qint64 time) {
  question.answersFrom = std::max(question.answersFrom, Clock::now() + kAnswerPause);
  question.lastTyped = time;
}

/// Whether the key was pressed while a dialog was closing over a text field, and still came to the dialog.
bool isLate(const QWidget* window, const QKeyEvent& key) {
  if (!window || window->isVisible() || !gWorkWindow || !gWorkWindow->isVisible()) return false;
  return (isTyping(key) || isForWindow(key)) && takesText(gWorkWindow->focusWidget());
}

bool guardKey(Guarded* guarded, const QWidget* window, const QKeyEvent& key) {
  if (guarded && takesKey(*guarded, key)) return false;
  if (guarded && guarded->isUnseen) noteTyping(*guarded, timeOf(key));
  Guarded* const question = questionOverText();
  const bool late = !guarded && isLate(window, key);
  // The system goes on sending keys to the window behind until the question has the keyboard.
  const bool waits = guarded    ? guarded->overText
                     : question ? late || (window && isInputBlocked(window->focusWidget()))
                                : late || !gWaiting.empty();
  if (waits && !isModifier(key) && key.type() == QEvent::KeyPress) {
    // Some input methods pass a command on in the middle of a word, which comes before it.
    const bool isNew = !HeldInput::instance().isSent(key);
    if (isNew && !isTyping(key) && !gComposing.isEmpty() && QGuiApplication::focusObject())
      QGuiApplication::inputMethod()->commit();
    keepForText(key);
  }
  return guarded || waits;
}

// ---- Afterwards

/// What keeps the program busy delays the checks, and so doesn't count.
void followReturn() {
  if (gReturnChecksLeft == 0) return;
  --gReturnChecksLeft;
  QTimer::singleShot(kFocusCheck, qApp, followReturn);
}

/// One by one, since each may open the next question, for which the others wait.
void replay() {
  if (gWaiting.empty() || questionOverText()) return;
  // Who uses another program meanwhile comes back to what he has typed.
  const QPointer<QWindow> window = findKeyboardWindow();
  const bool isAway = !window;
  QWidget* const place = QApplication::focusWidget();
  const bool isBusy = isAway || isInputBlocked(place) || (gWork && gWork()) || waitsForSyllable(*gWaiting.front());
  const bool isReady = place && (gReplayHasBegun || takesText(place)) && !isBusy;
  if (!isReady && !isBusy && --gFocusChecksLeft < 0) return gWaiting.clear();
  QTimer::singleShot(isReady ? 0ms : kFocusCheck, qApp, replay);
  if (!isReady) return;

  gWork = nullptr;
  gReplayHasBegun = true;
  gFocusChecksLeft = kMostFocusChecks;
  const std::unique_ptr<QEvent> event = std::move(gWaiting.front());
  gWaiting.pop_front();
  const QScopedValueRollback<const QEvent*> replayed(gReplayed, event.get());
  if (event->type() != QEvent::KeyPress) {
    QApplication::sendEvent(place, event.get());
    return;
  }
  const auto& press = static_cast<const QKeyEvent&>(*event);
  QKeyEvent release(QEvent::KeyRelease, press.key(), press.modifiers(), press.text());
  QApplication::sendEvent(window, event.get());
  gReplayed = &release;
  if (window) QApplication::sendEvent(window, &release);
}

/// Behind all that came earlier, some of which may wait for the end of some work.
void passOn(std::deque<std::unique_ptr<QEvent>> texts) {
  HeldInput& held = HeldInput::instance();
  if (held.waitsForWork()) {
    held.addTexts(std::move(texts), HeldInput::Place::kLast);
  } else {
    replayTexts(std::move(texts));
  }
}

std::deque<std::unique_ptr<QEvent>> single(const QEvent& text) {
  std::deque<std::unique_ptr<QEvent>> texts;
  texts.emplace_back(text.clone());
  return texts;
}

/// Whether the text field that has the keyboard is not, or not yet, the one for what is being composed.
bool composesForLater() {
  const HeldInput& held = HeldInput::instance();
  const bool isEarlier = gReplayed || !gWaiting.empty() || questionOverText() || !held.isEmpty() || held.isSending();
  return gComposesForLater && isEarlier;
}

/// When the keyboard goes elsewhere, Qt hands over what is being composed. Some input methods then do the same, and the
/// next text would begin with it.
bool isHandedOverAgain(const QInputMethodEvent& event) {
  static QString handedOver;
  static Clock::time_point time;
  const QString text = event.commitString();
  const QString before = std::exchange(gComposing, event.preeditString());
  gLastComposed = Clock::now();
  noteWork(!text.isEmpty() || !gComposing.isEmpty());
  gAskedSince = {};
  if (!gComposing.isEmpty() && (before.isEmpty() || !text.isEmpty())) {
    gComposesForLater = questionOverText() || !gWaiting.empty() || !HeldInput::instance().isEmpty();
  }
  if (!gComposing.isEmpty()) handedOver.clear();
  if (text.isEmpty()) return false;
  if (before.isEmpty() && text == handedOver && Clock::now() - time < kComposedEcho) return true;
  handedOver = before == text ? text : QString();
  time = Clock::now();
  return false;
}

/// The same as for keys, for a text that an input method has composed. `isOnItsWay` tells that the keyboard is not
/// where a text can be typed, but was and will be.
bool guardComposed(const QWidget& widget, bool isOnItsWay, QInputMethodEvent& event) {
  const QWindow* const window = widget.window()->windowHandle();
  HeldInput& held = HeldInput::instance();
  const bool isKept = window && held.keepsTextsOf(*window);
  // What was being composed before a question opened still goes to the text behind it.
  const bool isLast = !isKept && !composesForLater() && (questionOverText() || gWaiting.empty());
  if (&event == gReplayed || gIsFinishing || (!isOnItsWay && isLast)) return false;
  if (!event.commitString().isEmpty()) {
    QInputMethodEvent composed;
    composed.setCommitString(event.commitString());
    if (isKept) {
      for (Guarded& guarded : gGuarded) noteTyping(guarded, gLastKeyPress);
      held.addTexts(single(composed), HeldInput::Place::kLast);
    } else {
      keepForText(composed);
    }
  }
  // A text field goes on showing what is still being composed.
  event.setCommitString({});
  event.accept();
  return isOnItsWay;
}

}  // namespace

// ---- For the event loop

bool isTextBehindQuestion() { return questionOverText(); }

bool isQuestion(const QObject& window) {
  const Guarded* const guarded = guardedWindowOf(widgetOf(&window));
  return guarded && guarded->asks;
}

bool isOutsideQuestions(const QMouseEvent& press) {
  return std::ranges::all_of(gGuarded, [&](const Guarded& each) {
    const bool isRepeated = isSamePlace(press.globalPosition().toPoint(), each.pressBefore.place);
    return !each.asks || (((isAnswered(each) && !each.isPassedBy) || whenMade(press) < each.opened) && !isRepeated);
  });
}

bool isAnyQuestionOpen() { return std::ranges::any_of(gGuarded, &Guarded::asks); }

bool hasWaitingKeys() { return !gWaiting.empty(); }

bool hasTextForWaitingKeys() { return gWorkWindow && takesText(gWorkWindow->focusWidget()); }

std::deque<std::unique_ptr<QEvent>> takeWaitingKeys() {
  gWork = nullptr;
  return std::exchange(gWaiting, {});
}

QWindow* findKeyboardWindow() {
  QWindow* const focused = QGuiApplication::focusWindow();
  if (focused || !gIsUnattended || !gWorkWindow || questionOverText()) return focused;
  QT_WARNING_PUSH
  QT_WARNING_DISABLE_DEPRECATED
  // Unlike its successor, this leaves the other program the keyboard.
  QApplication::setActiveWindow(gWorkWindow);
  QT_WARNING_POP
  return gWorkWindow->windowHandle();
}

void setUnattended(bool unattended) { gIsUnattended = unattended; }

bool isUnattended() { return gIsUnattended; }

bool isReplayed(const QEvent& event) { return &event == gReplayed; }

bool isReplaying() { return gReplayed; }

void keepForText(const QEvent& event) {
  Guarded* const question = questionOverText();
  if (!question) return passOn(single(event));
  noteTyping(*question, gLastKeyPress);
  // The text field behind is not where that belongs.
  if (std::ranges::any_of(gGuarded, &Guarded::isPassedBy)) return QApplication::beep();
  // It comes behind the click that was made after the answer.
  if (isAnswered(*question) && HeldInput::instance().waitsForWork()) return passOn(single(event));
  gWaiting.emplace_back(event.clone());
}

void noteVainClick(const QMouseEvent& press, const QWidget& place) {
  if (!questionOverText() || !gWorkWindow) return;
  Guarded& question = gGuarded.back();
  const QWidget* const text = gWorkWindow->focusWidget();
  const bool isInText = text && (text == &place || text->isAncestorOf(&place));
  // Whoever only repeats what has led to the question gets there with the answer.
  const bool isRepeated = isSamePlace(press.globalPosition().toPoint(), question.pressBefore.place);
  question.isPassedBy |= question.asks && !isInText && !isRepeated;
}

void replayTexts(std::deque<std::unique_ptr<QEvent>> texts) {
  if (texts.empty()) return;
  if (gWaiting.empty()) {
    gReplayHasBegun = false;
    gFocusChecksLeft = kMostFocusChecks;
    QTimer::singleShot(0ms, qApp, replay);
  }
  std::ranges::move(texts, std::back_inserter(gWaiting));
}

bool waitsForSyllable(const QEvent& event) {
  constexpr QEvent::Type kOfClick[] = {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick,
                                       QEvent::MouseButtonRelease};
  const bool isCommand = event.type() == QEvent::KeyPress ? !isTyping(static_cast<const QKeyEvent&>(event))
                                                          : std::ranges::count(kOfClick, event.type()) != 0;
  const auto now = Clock::now();
  const bool isComposing = now - gLastComposed < (gComposing.isEmpty() ? kComposedStep : kSyllablePause);
  return isCommand && (isComposing || now - gAskedSince < kLongestAnswer);
}

void noteNoAnswer(const QKeyEvent& key) {
  gAskedSince = {};
  gLastKey = Clock::now();
  gLastKeyPress = timeOf(key);
  for (Guarded& guarded : gGuarded) noteTyping(guarded, gLastKeyPress);
}

void replayAfter(std::function<bool()> isBusy, const QEvent& event) {
  gWaiting.emplace_front(event.clone());
  gWork = std::move(isBusy);
}

bool guardWindowEvent(QObject* window, QEvent& event) {
  [[maybe_unused]] static const auto* const watch = new InputWatch;
  noteInput(event);
  const QEvent::Type type = event.type();
  const bool isKey = type == QEvent::KeyPress || type == QEvent::ShortcutOverride;
  const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
  if ((!isKey && !isPress) || &event == gReplayed) return false;
  if (isPress && std::exchange(gIsClickForText, false)) QTimer::singleShot(0ms, qApp, updateComposing);
  const QWidget* const widget = widgetOf(window);
  Guarded* const guarded = guardedWindowOf(widget);
  // He may have aimed at what it still covers, and that click is lost.
  if (isPress && guarded && isAnswered(*guarded)) guarded->isPassedBy = true;
  // Before a question that has just opened has the keyboard, its answer would open a menu of the window behind.
  const bool isForMenu = type == QEvent::ShortcutOverride && !guarded && isAnyQuestionOpen() && widget &&
                         widget->windowType() == Qt::Window;
  const bool strays = isKey ? guardKey(guarded, widget, static_cast<const QKeyEvent&>(event)) || isForMenu
                            : endsEarlierDoubleClick(guarded, static_cast<const QMouseEvent&>(event));
  if (strays) event.accept();
  return strays;
}

bool guardWidgetEvent(QObject* receiver, QEvent& event) {
  const QEvent::Type type = event.type();
  if (type != QEvent::FocusIn && type != QEvent::InputMethod && type != QEvent::InputMethodQuery) return false;
  const auto& widget = static_cast<const QWidget&>(*receiver);
  const Guarded* const guarded = guardedWindowOf(&widget);
  if (type == QEvent::FocusIn) {
    if (!guarded) gWorkWindow = widget.window();
    if (takesText(&widget)) gReturnChecksLeft = 0;
    return false;
  }
  // Between the text and the question, for a moment, the keyboard is nowhere.
  const bool isBetween = questionOverText() || gReturnChecksLeft > 0 || gIsClickForText || !gWaiting.empty();
  const bool isOnItsWay = guarded ? guarded->overText : isBetween && !takesText(&widget);
  if (type == QEvent::InputMethod) {
    auto& composed = static_cast<QInputMethodEvent&>(event);
    const bool isAgain = &event != gReplayed && isHandedOverAgain(composed);
    if (isAgain) return true;
    return guardComposed(widget, isOnItsWay, composed);
  }
  auto& query = static_cast<QInputMethodQueryEvent&>(event);
  const bool isForQt = composesKeys() && query.queries() == Qt::ImEnabled;
  // Input methods go on composing, or what they would make of the keys would arrive as it is.
  if (isForQt || isOnItsWay) query.setValue(Qt::ImEnabled, !isForQt);
  if (isForQt || isOnItsWay) event.accept();
  return isForQt || isOnItsWay;
}

// ---- The guard

std::chrono::milliseconds timeSinceKey() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - gLastKey);
}

bool isTypingText() {
  return gTypingWindow && gTypingWindow->isVisible() && Clock::now() - gLastTyping < kPauseWhileTyping;
}

std::chrono::steady_clock::time_point timeOfPress() { return gTimeOfPress; }

std::chrono::steady_clock::time_point timeOfMouseMove() { return gTimeOfMouseMove; }

bool hasKeyboard() { return QGuiApplication::focusWindow() != nullptr; }

TypingGuard::TypingGuard(const QWidget* window, bool asks, std::function<bool()> isAnswered) {
  watchEvents();
  const auto now = Clock::now();
  const bool byItself = runsByItself() && now - gLastCommand > kCommandEcho;
  // What waits for a text doesn't answer questions either, wherever the keyboard has gone meanwhile.
  const bool overText = gReplayed || !gWaiting.empty() || (gWorkWindow && takesText(gWorkWindow->focusWidget()));
  HeldInput& held = HeldInput::instance();
  if (overText && !questionOverText() && held.waitsForWork()) {
    // What is typed from now on comes behind all that.
    held.addTexts(takeWaitingKeys(), HeldInput::Place::kFirst);
  }
  gGuarded.push_back({.guard = this,
                      .window = window,
                      .asks = asks,
                      .byItself = byItself,
                      .overText = overText,
                      .opened = now,
                      .answersFrom = now + (byItself ? kDeafTime : kAnswerPause),
                      .lastTyped = gLastKeyPress,
                      .pressBefore = gLastPress,
                      .isAnswered = std::move(isAnswered)});
}

TypingGuard::~TypingGuard() {
  const auto own = std::ranges::find(gGuarded, this, &Guarded::guard);
  const bool asked = own->asks;
  if (own->overText && std::exchange(gReturnChecksLeft, kMostFocusChecks) == 0) {
    QTimer::singleShot(kFocusCheck, qApp, followReturn);
  }
  gGuarded.erase(own);
  if (questionOverText()) return;
  if (asked && std::ranges::all_of(gWaiting, mayBeAnswer)) gWaiting.clear();
  passOn(std::exchange(gWaiting, {}));
}

void moveKeyboard(QWidget& widget) {
  // For this reason Qt leaves input methods alone.
  const bool finishes = !gComposing.isEmpty() && !composesForLater();
  widget.setFocus(finishes ? Qt::OtherFocusReason : Qt::MenuBarFocusReason);
}

void finishComposing() {
  // It would break off what is only beginning, with keys that the input method has got but not answered yet.
  if (gComposing.isEmpty()) return;
  const QScopedValueRollback finishing(gIsFinishing, !composesForLater());
  // Without a keyboard, which a Wayland compositor may lack, Qt's input method must not be asked.
  if (QGuiApplication::focusObject()) QGuiApplication::inputMethod()->commit();
}

void dropWaitingKeys() {
  gWaiting.clear();
  HeldInput::instance().dropRest();
}

void runBeforeWaitingKeys(const std::function<void()>& dialog) {
  std::deque<std::unique_ptr<QEvent>> texts = takeWaitingKeys();
  dialog();
  if (!texts.empty()) passOn(std::move(texts));
}

}  // namespace gui

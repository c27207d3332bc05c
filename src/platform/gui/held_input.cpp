#include "platform/gui/held_input.h"

#include <QtGui/qevent.h>
#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>

#include "platform/gui/event_loop.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard_parts.h"

namespace gui {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr char kPassesKeysOn[] = "passesKeysOn";
constexpr char kWasClicked[] = "wasClicked";
constexpr auto kBusyCheck = 20ms;
/// Nobody wants to see clicks done that he made in vain minutes ago.
std::chrono::milliseconds gLongestWait = 30s;
/// Before he goes on, he has seen that nothing waits any longer.
constexpr auto kPause = 1s;
/// What the system makes of a key with Alt, such as closing a window, follows the press of Alt that soon.
constexpr auto kSystemKey = 1s;

/// Who has clicked into such a dialog, perhaps since it opened where he was aiming, must not go on typing elsewhere.
bool takesNoKeys(const QObject& window) { return passesKeysOn(window) && !window.property(kWasClicked).toBool(); }

/// Rather than a dialog or a menu. The event may go to a widget in it that has a window of its own.
bool isOfWorkWindow(const QObject& receiver) {
  auto* window = static_cast<const QWindow*>(&receiver);
  while (window->parent()) window = window->parent();
  // Those that only stay in front of the main window have the type of dialogs, but can be maximized.
  const bool isPalette = window->type() == Qt::Dialog && window->flags().testFlag(Qt::WindowMaximizeButtonHint);
  // One that covers the screen shows a picture, whatever its type.
  return window->type() == Qt::Window || window->type() == Qt::Tool || isPalette ||
         window->windowState() == Qt::WindowFullScreen;
}

/// A question that he has seen has to be answered first, and whoever clicks elsewhere does so in vain.
bool isMeantForLater(const QMouseEvent& press) {
  const auto isDialog = [](const QWindow* window) {
    return window->isVisible() && window->type() == Qt::Dialog && !isOfWorkWindow(*window);
  };
  const auto wasSeen = [&](const QWindow* window) {
    return isDialog(window) && !passesKeysOn(*window) && !isQuestion(*window);
  };
  const QWindowList all = QGuiApplication::topLevelWindows();
  if (std::ranges::any_of(all, wasSeen)) return false;
  // One that is only about to show keeps input from the windows already.
  return isAnyQuestionOpen() ? isOutsideQuestions(press) : std::ranges::any_of(all, isDialog);
}

/// Qt withholds input from such windows before any filter sees it.
bool isReachable(const QWindow& window) {
  if (!window.isVisible()) return false;
  const QWindow* modal = QGuiApplication::modalWindow();
  return !modal || modal == &window || modal->isAncestorOf(&window, QWindow::IncludeTransients);
}

/// Until it is answered, the windows behind it take nothing.
bool isQuestionOpen() { return isTextBehindQuestion() || isAnyQuestionOpen(); }

/// Whether what was typed before is still on its way to a text of the window.
bool isBehindTexts(const QObject& window) {
  return isOfWorkWindow(window) && hasWaitingKeys() && !isTextBehindQuestion() && !isReplaying();
}

}  // namespace

HeldEvent::HeldEvent(QObject* window, const QEvent& event)
    : window_(static_cast<QWindow*>(window)),
      isPassedOn_(takesNoKeys(*window) && !event.isSinglePointEvent()),
      isAboveDragged_(event.isSinglePointEvent() && !window->inherits("QWidgetWindow")),
      event_(event.clone()) {
  if (!event.isSinglePointEvent()) return;
  const auto& pointer = static_cast<const QSinglePointEvent&>(event);
  places_[0] = pointer.scenePosition();
  places_[1] = pointer.globalPosition();
}

HeldEvent::HeldEvent(std::unique_ptr<QEvent> forText)
    : isPassedOn_(true), isForText_(true), event_(std::move(forText)) {}

/// Movements and the release go where the press went.
QWindow* HeldEvent::findWindow() const {
  if (isPassedOn_) {
    QWindow* const focused = findKeyboardWindow();
    return focused && !passesKeysOn(*focused) ? focused : nullptr;
  }
  if (!isAboveDragged_) return window_;
  static QPointer<QWindow> pressed;
  if (!pressed || event_->type() == QEvent::MouseButtonPress) {
    pressed = QGuiApplication::topLevelAt(places_[1].toPoint());
  }
  return pressed;
}

void HeldEvent::send() const {
  QWindow* const window = findWindow();
  if (!window || !isReachable(*window)) return;
  if (event_->isSinglePointEvent()) {
    const QPointF place = isAboveDragged_ ? window->mapFromGlobal(places_[1]) : places_[0];
    // All events of a device share one position, which is now where the latest one was.
    auto& pointer = static_cast<QSinglePointEvent&>(*event_);
    const QEvent::Type type = pointer.type() == QEvent::Wheel ? QEvent::MouseMove : pointer.type();
    QMouseEvent placed(type, place, place, places_[1], pointer.button(), pointer.buttons(), pointer.modifiers(),
                       pointer.pointingDevice());
    pointer.point(0) = placed.point(0);
  }
  QCoreApplication::sendEvent(window, event_.get());
}

HeldInput& HeldInput::instance() {
  static auto* const instance = new HeldInput(qApp);
  return *instance;
}

void HeldInput::standFirst() { qApp->installEventFilter(this); }

void HeldInput::open(std::vector<HeldEvent> earlier) {
  events_.insert(events_.begin(), std::move_iterator(earlier.begin()), std::move_iterator(earlier.end()));
  closed_.pop_back();
  scheduleNext();
}

void HeldInput::repeatClick(QWindow& window, const QMouseEvent& press) {
  QMouseEvent release(QEvent::MouseButtonRelease, press.scenePosition(), press.scenePosition(), press.globalPosition(),
                      press.button(), Qt::NoButton, press.modifiers(), press.pointingDevice());
  release.setTimestamp(press.timestamp());
  std::vector<HeldEvent> click;
  click.emplace_back(&window, press);
  click.emplace_back(&window, release);
  for (std::unique_ptr<QEvent>& text : takeWaitingKeys()) click.emplace_back(std::move(text));
  standFirst();
  close(loopDepth());
  open(std::move(click));
}

void HeldInput::keepWhile(std::function<bool()> isBusy, QObject* window, const QEvent& event, Clock::time_point until) {
  if (events_.empty()) waitsSince_ = Clock::now();
  // What was typed while a question was open, as the work's progress is one, came before this.
  if (!waitsForWork() && &event != sent_) addTexts(takeWaitingKeys(), Place::kFirst);
  work_ = std::move(isBusy);
  waitsForAnswer_ = false;
  waitsUntil_ = until;
  lastKept_ = Clock::now();
  noteKey(event);
  // What has been sent once comes before all that waits behind it.
  events_.emplace(&event == sent_ ? events_.begin() : events_.end(), window, event);
  standFirst();
  scheduleNext();
}

bool HeldInput::keepsTextsOf(const QObject& window) const {
  if (!work_) return !events_.empty();
  return waitsForWork() && (isOfWorkWindow(window) || takesNoKeys(window));
}

void HeldInput::addTexts(std::deque<std::unique_ptr<QEvent>> texts, Place place) {
  std::vector<HeldEvent> added;
  for (std::unique_ptr<QEvent>& text : texts) added.emplace_back(std::move(text));
  events_.insert(place == Place::kFirst ? events_.begin() : events_.end(), std::move_iterator(added.begin()),
                 std::move_iterator(added.end()));
  lastKept_ = Clock::now();
  scheduleNext();
}

void HeldInput::dropRest() {
  if (!work_ || (!waitsForAnswer_ && (work_() || (!sent_ && !isReplaying())))) return;
  waitsForAnswer_ = false;
  events_.clear();
}

bool HeldInput::isKept(QObject* window, const QEvent& event) const {
  if (!closed_.empty()) return !hasOpenedInside(closed_.back(), *window);
  if (events_.empty()) return false;
  if (!work_ || isOfWorkWindow(*window)) return true;
  const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
  if (!takesNoKeys(*window) || !isKey) return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  return key.key() != Qt::Key_Escape && !key.modifiers().testFlag(Qt::AltModifier);
}

bool HeldInput::isWaiting() const { return (!events_.empty() || hasWaitingKeys()) && !sent_ && !isReplaying(); }

bool HeldInput::waitsToClose() const {
  return std::ranges::any_of(events_, [](const HeldEvent& held) { return held.get()->type() == QEvent::Close; });
}

/// Closing is one more command, and comes behind all that was typed before it.
bool HeldInput::keepClosing(QObject& window, const QEvent& event) {
  // A key closes the window that has the keyboard. Whoever pressed it while he was working was not aiming at a dialog
  // that has opened meanwhile.
  const bool isForWindowBehind = takesNoKeys(window) && Clock::now() - lastModifier_ < kSystemKey;
  if (!isForWindowBehind && !isBehindTexts(window) && !isKept(&window, event)) return false;
  if (waitsToClose()) return true;
  if (work_ || !events_.empty() || !closed_.empty()) {
    events_.emplace_back(&window, event);
    scheduleNext();
  } else {
    const QPointer<QWindow> dialog = isForWindowBehind ? static_cast<QWindow*>(&window) : nullptr;
    keepWhile([dialog] { return dialog && dialog->isVisible(); }, &window, event);
  }
  return true;
}

void HeldInput::noteKey(const QEvent& event) {
  if (event.type() == QEvent::KeyPress) lastKey_ = whenMade(static_cast<const QInputEvent&>(event));
}

bool HeldInput::endsWaiting(QObject& window, const QEvent& event) const {
  constexpr QEvent::Type kActions[] = {QEvent::KeyPress, QEvent::MouseButtonPress, QEvent::Close};
  if (!waitsForWork() || !closed_.empty() || std::ranges::count(kActions, event.type()) == 0) return false;
  const auto made = event.isInputEvent() ? whenMade(static_cast<const QInputEvent&>(event)) : Clock::now();
  // The rest of what he types would go where the beginning was not meant to.
  const bool isTypedOn = event.type() == QEvent::KeyPress && made - lastKey_ < kPauseWhileTyping;
  return made > waitsUntil_ && !isTypedOn && isKept(&window, event);
}

bool HeldInput::eventFilter(QObject* receiver, QEvent* event) {
  if (event != sent_ && receiver->isWindowType() && endsWaiting(*receiver, *event)) giveUp(true);
  if (event->type() == QEvent::MouseButtonPress && receiver->isWindowType() && passesKeysOn(*receiver)) {
    receiver->setProperty(kWasClicked, true);
  }
  if (receiver->isWindowType() && (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)) {
    const int key = event->type() == QEvent::KeyPress ? static_cast<const QKeyEvent&>(*event).key() : 0;
    lastModifier_ = key >= Qt::Key_Shift && key <= Qt::Key_Alt ? Clock::now() : Clock::time_point();
  }
  if (event->type() == QEvent::Close && receiver->isWindowType() && event != sent_ && keepClosing(*receiver, *event)) {
    event->ignore();
    return true;
  }
  if ((closed_.empty() && events_.empty()) || event == sent_) return false;
  if (!receiver->isWindowType() || !event->isInputEvent() || event->type() == QEvent::Enter) return false;
  // What has waited for a text field is older than all that waits here.
  if (closed_.empty() && isReplayed(*event)) return false;
  if (!isKept(receiver, *event)) return false;
  lastKept_ = Clock::now();
  noteKey(*event);
  if (event->type() == QEvent::KeyPress) noteNoAnswer(static_cast<const QKeyEvent&>(*event));
  // A key asks for its shortcut before it is pressed, and would not come as a press if it found one.
  if (event->type() != QEvent::ShortcutOverride) events_.emplace_back(receiver, *event);
  event->accept();
  return true;
}

/// Also when a question is open, and when the keyboard is on its way back to the window behind.
bool HeldInput::isBusy() const {
  const HeldEvent& next = events_.front();
  // A window that only shows how far some work has come has the keyboard until that ends.
  if (!work_) return (!sent_ && waitsForSyllable(*next.get())) || (next.isPassedOn() && !next.findWindow());
  if (work_() || isQuestionOpen() || hasWaitingKeys()) return true;
  if (sent_) return false;
  if (waitsForSyllable(*next.get())) return true;
  const QWindow* const focused = findKeyboardWindow();
  // A window can be closed from elsewhere.
  const bool needsKeyboard = next.isPassedOn() || next.get()->type() != QEvent::Close;
  if (needsKeyboard && (!focused || passesKeysOn(*focused))) return true;
  const QWindow* const window = next.findWindow();
  if (!window) return next.isPassedOn();
  const QWidgetList all = QApplication::topLevelWidgets();
  const auto widget = std::ranges::find(all, window, &QWidget::windowHandle);
  return widget != all.end() && isInputBlocked(*widget);
}

void HeldInput::waitOrGiveUp() {
  const auto now = Clock::now();
  // Who uses another program meanwhile comes back to what he has typed.
  const bool isAway = !findKeyboardWindow();
  if (isAway || (work_ && work_()) || isQuestionOpen() || hasWaitingKeys()) lastWorked_ = now;
  if (now - waitsSince_ > gLongestWait && now - lastKept_ > kPause) giveUp(now - lastWorked_ > gLongestWait);
  if (!events_.empty() && !std::exchange(isScheduled_, true)) {
    QTimer::singleShot(kBusyCheck, this, [this] { sendNext(); });
  }
}

/// However long the work takes, what was typed stays, with the clicks before it, which say where it goes.
void HeldInput::giveUp(bool withKeys) {
  const auto isTyped = [](const HeldEvent& held) {
    return held.isForText() || held.get()->type() == QEvent::KeyPress || held.get()->type() == QEvent::Close;
  };
  const auto isClick = [](const HeldEvent& held) { return held.get()->type() == QEvent::MouseButtonPress; };
  auto first = events_.begin();
  if (!withKeys) {
    first = std::find_if(events_.rbegin(), events_.rend(), isTyped).base();
    first = std::find_if(first, events_.end(), isClick);
  }
  if (first == events_.end()) return;
  events_.erase(first, events_.end());
  if (events_.empty()) work_ = nullptr;
  QApplication::beep();
}

void HeldInput::scheduleNext() {
  if (!closed_.empty() || events_.empty() || std::exchange(isScheduled_, true)) return;
  QMetaObject::invokeMethod(
      this, [this] { sendNext(); }, Qt::QueuedConnection);
}

void HeldInput::sendNext() {
  isScheduled_ = false;
  if (!closed_.empty() || events_.empty()) return;
  if (isBusy()) return waitOrGiveUp();
  if (events_.front().isForText()) return sendTexts();
  const HeldEvent next = std::move(events_.front());
  events_.pop_front();
  waitsSince_ = Clock::now();
  // Its handler may run a loop, which gets the rest.
  scheduleNext();
  const QScopedValueRollback sending(sent_, next.get());
  // A click gives its window the keyboard, which the system may have left to the question that was in front of it.
  QWindow* const window = next.get()->type() == QEvent::MouseButtonPress ? next.findWindow() : nullptr;
  const bool isAway = !QGuiApplication::focusWindow();
  if (window && !isAway && isOfWorkWindow(*window) && isReachable(*window)) window->requestActivate();
  next.send();
  if (events_.empty()) work_ = nullptr;
}

void HeldInput::sendTexts() {
  std::deque<std::unique_ptr<QEvent>> texts;
  for (; !events_.empty() && events_.front().isForText(); events_.pop_front()) {
    texts.push_back(events_.front().take());
  }
  waitsSince_ = Clock::now();
  replayTexts(std::move(texts));
  scheduleNext();
  if (events_.empty()) work_ = nullptr;
}

// ---- While some work goes on

void passKeysOn(QWidget* dialog) {
  dialog->winId();
  dialog->windowHandle()->setProperty(kPassesKeysOn, true);
  HeldInput::instance().standFirst();
}

bool passesKeysOn(const QObject& window) { return window.property(kPassesKeysOn).toBool(); }

bool hasOpenedInside(int depth, const QObject& window) { return loopDepth() > depth && !isOfWorkWindow(window); }

bool keepBlockedClick(QObject& window, QEvent& event) {
  if (event.type() != QEvent::MouseButtonPress && event.type() != QEvent::MouseButtonDblClick) return false;
  HeldInput& held = HeldInput::instance();
  // It would take the rest of a text elsewhere.
  if (!held.isSent(event) && isBehindTexts(window) && hasTextForWaitingKeys()) {
    held.keepWhile([] { return false; }, &window, event);
    event.accept();
    return true;
  }
  const QWidgetList all = QApplication::topLevelWidgets();
  const auto found = std::ranges::find(all, &window, &QWidget::windowHandle);
  const auto& press = static_cast<QMouseEvent&>(event);
  if (found == all.end() || !isOfWorkWindow(window)) return false;
  QWidget* const child = (*found)->childAt(press.scenePosition().toPoint());
  const QPointer<QWidget> place = child ? child : *found;
  if (!isInputBlocked(place)) return false;
  if (!isMeantForLater(press)) {
    noteVainClick(press, *place);
    return false;
  }
  held.keepWhile([place] { return isInputBlocked(place); }, &window, event);
  if (isAnyQuestionOpen()) held.noteQuestion();
  event.accept();
  return true;
}

bool isForWindowBehind(const Message& keyPress, const QWidget* target) {
  constexpr int kForButtons[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Tab, Qt::Key_Backtab};
  const QWindow* const window = target->window()->windowHandle();
  if (!keyPress.nativeEvent || !window || !takesNoKeys(*window)) return false;
  const auto& key = static_cast<const QKeyEvent&>(*keyPress.nativeEvent);
  const bool isModifier = key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock;
  if (isModifier || key.key() == Qt::Key_Escape || key.modifiers().testFlag(Qt::AltModifier)) return false;
  return keyPress.nativeReceiver != window || std::ranges::count(kForButtons, key.key()) == 0;
}

bool closeInTurn(const QWidget* window, std::function<bool()> isBusy) {
  QWindow* const handle = window ? window->windowHandle() : nullptr;
  HeldInput& held = HeldInput::instance();
  if (!handle || (!held.isWaiting() && !isBusy())) return false;
  if (!held.waitsToClose()) held.keepWhile(std::move(isBusy), handle, QCloseEvent());
  return true;
}

bool hasKeptInput() { return isInputKept() && findKeyboardWindow(); }

bool isInputKept() { return HeldInput::instance().isWaiting(); }

void setLongestWait(std::chrono::milliseconds time) { gLongestWait = time; }

std::chrono::steady_clock::time_point whenMade(const Message& input) {
  return whenMade(static_cast<const QInputEvent&>(*input.nativeEvent));
}

void giveUpKeptInput() { HeldInput::instance().giveUp(true); }

bool keepForLater(const Message& input, std::function<bool()> isBusy, Clock::time_point until) {
  if (!input.nativeEvent || !input.nativeReceiver->isWindowType()) return false;
  if (!isOfWorkWindow(*input.nativeReceiver) && !takesNoKeys(*input.nativeReceiver)) return false;
  if (isReplayed(*input.nativeEvent)) {
    replayAfter([isBusy = std::move(isBusy), until] { return isBusy() && Clock::now() < until; }, *input.nativeEvent);
  } else {
    HeldInput::instance().keepWhile(std::move(isBusy), input.nativeReceiver, *input.nativeEvent, until);
  }
  return true;
}

}  // namespace gui

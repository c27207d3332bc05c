#include "platform/gui/event_loop.h"

#include <QtGui/qevent.h>

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QPointer>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <bitset>
#include <exception>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "platform/gui/accelerators.h"
#include "platform/gui/application.h"
#include "platform/gui/composed_keys.h"
#include "platform/gui/event_funnel.h"
#include "platform/gui/held_input.h"
#include "platform/gui/idle_timer.h"
#include "platform/gui/input.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/typing_guard_parts.h"
#include "platform/gui/widget.h"
#include "platform/gui/window_activation.h"

namespace gui {
namespace {

using namespace std::chrono_literals;

constexpr char kBlockedProperty[] = "inputBlocked";

std::bitset<256> gHeldKeys;
/// While a timer or posted work runs, but not the input that comes meanwhile.
bool gRunsByItself = false;

/// One call of processEvents.
struct Step {
  explicit Step(const InputHook& inputHook) : hook(&inputHook), outer(std::exchange(innermost, this)) { ++count; }
  Step(const Step&) = delete;
  ~Step() {
    innermost = outer;
    --count;
  }

  /// Null inside a loop that Qt runs itself, such as that of a pop-up menu or a message box.
  static Step* current() {
    return innermost && innermost->loopLevel == QThread::currentThread()->loopLevel() ? innermost : nullptr;
  }

  void note(const Message& message) {
    if (!sawInput) last = message;
    // Qt would otherwise go on to wait after it has delivered what was posted.
    if (message.code != MessageCode::kTimer) QAbstractEventDispatcher::instance()->wakeUp();
  }

  static inline Step* innermost = nullptr;
  static inline int count = 0;

  const InputHook* hook;
  Step* const outer;
  const int loopLevel = QThread::currentThread()->loopLevel();
  Message last;
  bool sawInput = false;
  std::exception_ptr exception;
};

enum class Cause { kInput, kNobody };

/// Qt's loop cannot be unwound, so an exception waits for the end of the step and is thrown from there.
void runGuarded(Cause cause, const std::function<void()>& work) {
  const QScopedValueRollback byItself(gRunsByItself, cause == Cause::kNobody);
  try {
    work();
  } catch (...) {
    if (!Step::innermost) throw;
    Step::innermost->exception = std::current_exception();
  }
}

void noteWork(MessageCode code) {
  if (Step::innermost) Step::innermost->note({.code = code, .time = messageTime(), .keyState = currentKeyState()});
}

MessageCode codeOfButton(Qt::MouseButton button, MessageCode left, MessageCode right, MessageCode middle) {
  if (button == Qt::LeftButton) return left;
  return button == Qt::RightButton ? right : middle;
}

MessageCode inputCodeOf(const QEvent& event) {
  using enum MessageCode;
  const auto button = [&event] { return static_cast<const QMouseEvent&>(event).button(); };
  switch (event.type()) {
    case QEvent::KeyPress:
      return static_cast<const QKeyEvent&>(event).modifiers().testFlag(Qt::AltModifier) ? kSysKeyDown : kKeyDown;
    case QEvent::KeyRelease:
      return kKeyUp;
    case QEvent::MouseMove:
      return kMouseMove;
    case QEvent::MouseButtonPress:
      return codeOfButton(button(), kLeftButtonDown, kRightButtonDown, kMiddleButtonDown);
    case QEvent::MouseButtonRelease:
      return codeOfButton(button(), kLeftButtonUp, kRightButtonUp, kMiddleButtonUp);
    case QEvent::MouseButtonDblClick:
      return codeOfButton(button(), kLeftDoubleClick, kRightDoubleClick, kMiddleButtonDown);
    case QEvent::Wheel:
      return kMouseWheel;
    default:
      return kNone;
  }
}

Message describeInput(MessageCode code, QObject* window, QInputEvent& event) {
  Message message{.code = code, .time = messageTime(), .nativeEvent = &event, .nativeReceiver = window};
  if (event.modifiers().testFlag(Qt::ShiftModifier)) message.keyState |= kShift;
  if (event.modifiers().testFlag(Qt::ControlModifier)) message.keyState |= kControl;
  if (event.modifiers().testFlag(Qt::AltModifier)) message.keyState |= kAlt;
  if (event.isSinglePointEvent()) {
    message.screenPosition = fromQt(static_cast<QSinglePointEvent&>(event).globalPosition().toPoint());
    message.position = message.screenPosition;
  } else {
    message.value = virtualKeyOf(static_cast<QKeyEvent&>(event));
    message.window = Widget::containing(QApplication::focusWidget());
  }
  return message;
}

/// Releases are let through, so that a button whose press opened a dialog does not stay down.
bool isBlockable(const QEvent& event) {
  switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::ContextMenu:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
    case QEvent::Close:
      return true;
    case QEvent::InputMethod:
      return !isTextBehindQuestion();
    default:
      return false;
  }
}

/// Some input methods give keys that they have no use for to the widget itself, past all that looks after its window.
bool passKeyByWindow(const QWidget& widget, QEvent& event) {
  if (event.type() != QEvent::KeyPress && event.type() != QEvent::KeyRelease) return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  QWindow* const window = widget.window()->windowHandle();
  if (!window || key.spontaneous() || key.timestamp() != 0 || key.nativeScanCode() == 0) return false;
  QKeyEvent passed(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                   key.nativeModifiers(), key.text(), key.isAutoRepeat());
  const auto time = std::chrono::steady_clock::now().time_since_epoch();
  passed.setTimestamp(static_cast<uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(time).count()));
  QCoreApplication::sendEvent(window, &passed);
  event.accept();
  return true;
}

bool isPartOfLetter(QWidget& widget, QEvent& event) {
  if (event.type() != QEvent::KeyPress || !widget.testAttribute(Qt::WA_InputMethodEnabled)) return false;
  if (!composeKey(widget, static_cast<const QKeyEvent&>(event))) return false;
  event.accept();
  return true;
}

/// Whether the second click of two was meant for a window that the first one has closed, such as a question. The first
/// one shows by its press, which comes to each widget that may want it.
bool isStrayClick(const QWidget& widget, const QEvent& event) {
  static std::optional<QPointer<const QWidget>> pressed;
  if (event.type() == QEvent::MouseButtonPress) pressed = widget.window();
  return event.type() == QEvent::MouseButtonDblClick && pressed && (!*pressed || !(*pressed)->isVisible());
}

bool isWindowChange(const QEvent& event) {
  switch (event.type()) {
    case QEvent::Close:
    case QEvent::FocusIn:
    case QEvent::Drop:
    case QEvent::Resize:
    case QEvent::WindowStateChange:
      return true;
    default:
      return false;
  }
}

void trackHeldKeys(const QEvent& event) {
  if (event.type() == QEvent::FocusOut) gHeldKeys.reset();
  if (event.type() != QEvent::KeyPress && event.type() != QEvent::KeyRelease) return;
  gHeldKeys[virtualKeyOf(static_cast<const QKeyEvent&>(event))] = event.type() == QEvent::KeyPress;
}

/// Sees every event of the main thread. Input comes by twice: for its QWindow, and then for its QWidget.
class LoopFilter final : public QObject {
 public:
  static void install() {
    ensureApplication();
    [[maybe_unused]] static const auto* const instance = new LoopFilter;
  }

 private:
  LoopFilter() : QObject(qApp) { qApp->installEventFilter(this); }

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Timer) noteWork(MessageCode::kTimer);
    if (receiver->isWindowType()) return filterWindowEvent(receiver, *event);
    if (!receiver->isWidgetType()) return false;
    auto* widget = static_cast<QWidget*>(receiver);
    if (guardWidgetEvent(receiver, *event) || passKeyByWindow(*widget, *event)) return true;
    if (!isBlockable(*event)) return false;
    if (!isStrayClick(*widget, *event) && !isInputBlocked(widget)) return isPartOfLetter(*widget, *event);
    // An accepted event is not offered to the parent; but accepting is also how a close or a drag is agreed to.
    event->setAccepted(event->isInputEvent());
    return true;
  }

  static bool filterWindowEvent(QObject* window, QEvent& event) {
    trackHeldKeys(event);
    auto& shown = static_cast<QWindow&>(*window);
    if (event.type() == QEvent::Show && shown.type() == Qt::Dialog) giveKeyboardBack(shown);
    if (event.type() == QEvent::KeyPress) EventFunnel::noteKeyPress();
    const bool isGuarded = guardWindowEvent(window, event);
    if (event.isInputEvent() || event.type() == QEvent::Leave || isWindowChange(event)) IdleTimer::noteActivity();
    if (isGuarded || keepBlockedClick(*window, event)) return true;
    const MessageCode code = inputCodeOf(event);
    Step* const step = Step::current();
    if (code == MessageCode::kNone || !step || !step->hook) {
      if (isWindowChange(event)) noteWork(MessageCode::kWakeUp);
      return false;
    }
    const Message message = describeInput(code, window, static_cast<QInputEvent&>(event));
    step->sawInput = false;
    step->note({.code = code,
                .time = message.time,
                .position = message.position,
                .screenPosition = message.screenPosition,
                .keyState = message.keyState,
                .value = message.value});
    step->sawInput = true;
    // An open menu has the keys to itself.
    if (!*step->hook || QApplication::activePopupWidget()) return false;

    const InputHook* hook = std::exchange(step->hook, nullptr);
    runGuarded(Cause::kInput, [&] { (*hook)(message); });
    step->hook = hook;
    return true;
  }
};

}  // namespace

Message processEvents(bool wait, const InputHook& hook) {
  LoopFilter::install();
  Step step(hook);
  const bool busy =
      QAbstractEventDispatcher::instance()->processEvents(wait ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
  // Only the outermost step can be sure that no widget is in the middle of an event.
  if (!step.outer && step.loopLevel == 0) QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  if (step.exception) std::rethrow_exception(step.exception);
  if (step.last.code == MessageCode::kNone && (busy || wait)) return {.code = MessageCode::kPaint};
  return step.last;
}

void deliverInput(const Message& message) {
  if (message.nativeEvent && message.nativeReceiver->isWindowType()) message.nativeReceiver->event(message.nativeEvent);
}

void post(std::function<void()> work) {
  ensureApplication();
  // Qt orders the two threads too, but with a lock that ThreadSanitizer cannot see.
  static std::mutex handOver;
  auto run = [work = std::move(work), isActivity = !IdleTimer::isInCallback()] {
    { const std::lock_guard handedOver(handOver); }
    if (isActivity) IdleTimer::noteActivity();
    runGuarded(Cause::kNobody, work);
    noteWork(MessageCode::kWakeUp);
  };
  const std::lock_guard lock(handOver);
  QMetaObject::invokeMethod(qApp, std::move(run), Qt::QueuedConnection);
}

bool isKeyHeld(uint16_t virtualKey) {
  return virtualKey != kVirtualNone && virtualKey < gHeldKeys.size() && gHeldKeys[virtualKey];
}

bool runsByItself() { return gRunsByItself; }

int loopDepth() { return QThread::currentThread()->loopLevel() + Step::count; }

void watchEvents() { LoopFilter::install(); }

void setInputBlocked(QWidget* widget, bool blocked) {
  LoopFilter::install();
  if (widget) widget->setProperty(kBlockedProperty, blocked);
}

bool isInputBlocked(const QWidget* widget) {
  for (; widget; widget = widget->parentWidget()) {
    if (widget->property(kBlockedProperty).toBool()) return true;
    if (widget->isWindow()) break;
  }
  return false;
}

Timer::Timer(std::function<void()> callback) : callback_(std::move(callback)) {}

Timer::~Timer() {
  if (!timer_) return;
  timer_->stop();
  timer_->deleteLater();
}

void Timer::start(std::chrono::milliseconds period) {
  native().setSingleShot(false);
  native().start(period);
}

void Timer::startOnce(std::chrono::milliseconds delay) {
  native().setSingleShot(true);
  native().start(delay);
}

void Timer::stop() {
  if (timer_) timer_->stop();
}

bool Timer::isRunning() const { return timer_ && timer_->isActive(); }

QTimer& Timer::native() {
  if (timer_) return *timer_;
  ensureApplication();
  timer_ = new QTimer(qApp);
  if (callback_) timer_->callOnTimeout([callback = callback_] { runGuarded(Cause::kNobody, callback); });
  return *timer_;
}

}  // namespace gui

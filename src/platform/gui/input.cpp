/*
 * Follows the mouse, and on request the keys, in a nested event loop, and answers small questions
 * about mouse, keyboard and clock. An event filter on the application turns input into Messages
 * for a callback, whose first false answer ends the loop. Keys without use and a final mouse
 * movement are gathered meanwhile. They go to HeldInput once the loop has returned.
 */
#include "platform/gui/input.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "platform/gui/application.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/held_input.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/typing_guard_parts.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

/// While it lives, it takes the program's input away from the widgets.
class InputTracker final : public QObject {
 public:
  InputTracker(Widget& widget, const TrackingOptions& options, const std::function<bool(const Message&)>& onMessage)
      : widget_(widget.weak()), takeKeys_(options.takeKeys), onMessage_(onMessage) {
    qApp->installEventFilter(this);
    widget.native()->installEventFilter(this);
    HeldInput::instance().standFirst();
    if (options.tick.count() > 0) startTimer(options.tick);
  }

  void run() {
    // Events posted in one batch with the press would otherwise wait for the next wake-up.
    loop_.wakeUp();
    loop_.exec();
    // Pairs with the close() in finish(). If the loop ended otherwise, as when the application
    // quits, close() was not called and there is nothing to open.
    if (done_) HeldInput::instance().open(std::move(left_));
  }

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    // The loop may still work through events after quit(), and those are no longer for the
    // callback.
    if (done_) return false;
    // The release has gone elsewhere, and the dialog needs its input.
    if (receiver->isWindowType() && event->isInputEvent() && hasOpenedInside(depth_, *receiver)) finish();
    if (done_) return false;
    if (receiver->isWindowType()) return takeKeys_ && takeKey(receiver, *event);
    if (!receiver->isWidgetType()) return false;
    // A plain pointer, so that the callback can destroy the widget. It must not be used after
    // deliver().
    const Widget* widget = widget_.lock().get();
    // Hiding ends the mouse grab, so the release that is waited for would never come.
    if (!widget || (receiver == widget->native() && event->type() == QEvent::Hide)) {
      finish();
      return false;
    }
    if (!isMouseEvent(*event)) return false;
    const auto& mouse = static_cast<QMouseEvent&>(*event);
    deliver(mouseMessage(mouse, widget->native()));
    if (done_ && event->type() == QEvent::MouseMove) leaveToNext(mouse);
    event->accept();
    return true;
  }

  /// Keys that the callback has no use for come to their widget afterwards.
  bool takeKey(QObject* window, QEvent& event) {
    const QEvent::Type type = event.type();
    if (type != QEvent::KeyPress && type != QEvent::KeyRelease && type != QEvent::ShortcutOverride) return false;
    if (type == QEvent::KeyPress) deliver(keyMessage(static_cast<QKeyEvent&>(event)));
    // A press that ends the tracking has set done_ in deliver() and is not stored. Other presses
    // and all releases until then are, in their order. A ShortcutOverride is swallowed without
    // being stored.
    if (!done_ && type != QEvent::ShortcutOverride) left_.emplace_back(window, event);
    event.accept();
    return true;
  }

  /// A drag begins with the movement that has led to it.
  void leaveToNext(const QMouseEvent& move) {
    const auto widget = widget_.lock();
    QWindow* window = widget ? widget->native()->window()->windowHandle() : nullptr;
    if (!window) return;
    const QPointF onScreen = move.globalPosition();
    // The event in hand is relative to whichever widget received it, so its place in the window is
    // worked out anew from the screen position. The held buttons are passed along, as a drag needs
    // them.
    QMouseEvent again(QEvent::MouseMove, window->mapFromGlobal(onScreen), onScreen, Qt::NoButton, move.buttons(),
                      move.modifiers());
    again.setTimestamp(move.timestamp());
    left_.emplace_back(window, again);
  }

  void timerEvent(QTimerEvent*) override { deliver({.code = MessageCode::kTimer, .time = messageTime()}); }

  void deliver(Message message) {
    message.window = widget_.lock().get();
    // The widget is looked at twice: before the call, since there may be nobody to report to, and
    // after it, since the callback may have destroyed it.
    if (!done_ && (!message.window || !onMessage_(message) || widget_.expired())) finish();
  }

  void finish() {
    // Several paths can lead here for one event, but close() and quit() must run once.
    if (std::exchange(done_, true)) return;
    HeldInput::instance().close(depth_);
    loop_.quit();
  }

  const std::weak_ptr<Widget> widget_;
  const bool takeKeys_;
  // A reference to the caller's function, valid because trackInput() doesn't return before the
  // loop has ended.
  const std::function<bool(const Message&)>& onMessage_;
  QEventLoop loop_;
  // The tracker is built before its loop runs, so that loop will be one level deeper than the
  // present one.
  const int depth_ = loopDepth() + 1;
  std::vector<HeldEvent> left_;
  bool done_ = false;
};

}  // namespace

uint16_t currentKeyState() {
  return isApplicationStarted() ? keyStateOf(QGuiApplication::keyboardModifiers(), QGuiApplication::mouseButtons()) : 0;
}

int32_t clickSlip() { return QApplication::startDragDistance(); }

Point mouseScreenPosition() { return isApplicationStarted() ? fromQt(QCursor::pos()) : Point{}; }

uint32_t messageTime() {
  using namespace std::chrono;
  // Wraps around after 2^32 milliseconds, about 49.7 days, so compare times by their unsigned
  // difference.
  return static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

Message asFirstPress(Message press) {
  if (press.code == MessageCode::kLeftDoubleClick) press.code = MessageCode::kLeftButtonDown;
  if (press.code == MessageCode::kRightDoubleClick) press.code = MessageCode::kRightButtonDown;
  return press;
}

void trackInput(Widget& widget, const TrackingOptions& options, const std::function<bool(const Message&)>& onMessage) {
  // The tracker lasts for this statement, and its destruction removes the event filters.
  if (widget.native()) InputTracker(widget, options, onMessage).run();
}

}  // namespace gui

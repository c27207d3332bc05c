#include "platform/gui/input.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include "platform/gui/application.h"
#include "platform/gui/event_translation.h"
#include "platform/gui/qt_conversions.h"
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
    if (options.tick.count() > 0) startTimer(options.tick);
  }

  void run() {
    // Events posted in one batch with the press would otherwise wait for the next wake-up.
    loop_.wakeUp();
    loop_.exec();
  }

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (done_ || !receiver->isWidgetType()) return false;
    const Widget* widget = widget_.lock().get();
    // Hiding ends the mouse grab, so the release that is waited for would never come.
    if (!widget || (receiver == widget->native() && event->type() == QEvent::Hide)) {
      finish();
      return false;
    }
    if (isMouseEvent(*event)) {
      deliver(mouseMessage(static_cast<QMouseEvent&>(*event), widget->native()));
    } else if (takeKeys_ && event->type() == QEvent::KeyPress) {
      deliver(keyMessage(static_cast<QKeyEvent&>(*event)));
    } else {
      return false;
    }
    event->accept();
    return true;
  }

  void timerEvent(QTimerEvent*) override { deliver({.code = MessageCode::kTimer, .time = messageTime()}); }

  void deliver(Message message) {
    message.window = widget_.lock().get();
    if (!done_ && (!message.window || !onMessage_(message) || widget_.expired())) finish();
  }

  void finish() {
    done_ = true;
    loop_.quit();
  }

  const std::weak_ptr<Widget> widget_;
  const bool takeKeys_;
  const std::function<bool(const Message&)>& onMessage_;
  QEventLoop loop_;
  bool done_ = false;
};

}  // namespace

uint16_t currentKeyState() {
  return isApplicationStarted() ? keyStateOf(QGuiApplication::keyboardModifiers(), QGuiApplication::mouseButtons()) : 0;
}

Point mouseScreenPosition() { return isApplicationStarted() ? fromQt(QCursor::pos()) : Point{}; }

uint32_t messageTime() {
  using namespace std::chrono;
  return static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void trackInput(Widget& widget, const TrackingOptions& options, const std::function<bool(const Message&)>& onMessage) {
  if (widget.native()) InputTracker(widget, options, onMessage).run();
}

}  // namespace gui

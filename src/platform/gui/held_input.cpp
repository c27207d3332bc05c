#include "platform/gui/held_input.h"

#include <QtGui/qevent.h>
#include <QApplication>
#include <QScopedValueRollback>
#include <QWindow>

namespace gui {
namespace {

/// Qt withholds input from such windows before any filter sees it.
bool isReachable(const QWindow& window) {
  if (!window.isVisible()) return false;
  const QWindow* modal = QGuiApplication::modalWindow();
  return !modal || modal == &window || modal->isAncestorOf(&window, QWindow::IncludeTransients);
}

}  // namespace

HeldEvent::HeldEvent(QObject* window, const QEvent& event)
    : window_(static_cast<QWindow*>(window)),
      isAboveDragged_(event.isSinglePointEvent() && !window->inherits("QWidgetWindow")),
      event_(event.clone()) {
  if (!event.isSinglePointEvent()) return;
  const auto& pointer = static_cast<const QSinglePointEvent&>(event);
  places_[0] = pointer.scenePosition();
  places_[1] = pointer.globalPosition();
}

/// Movements and the release go where the press went.
QWindow* HeldEvent::findWindow() const {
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
  --closed_;
  scheduleNext();
}

bool HeldInput::eventFilter(QObject* receiver, QEvent* event) {
  if ((closed_ == 0 && events_.empty()) || event == sent_) return false;
  if (!receiver->isWindowType() || !event->isInputEvent() || event->type() == QEvent::Enter) return false;
  // A key asks for its shortcut before it is pressed, and would not come as a press if it found one.
  if (event->type() != QEvent::ShortcutOverride) events_.emplace_back(receiver, *event);
  event->accept();
  return true;
}

void HeldInput::scheduleNext() {
  if (closed_ > 0 || events_.empty() || std::exchange(isScheduled_, true)) return;
  QMetaObject::invokeMethod(
      this, [this] { sendNext(); }, Qt::QueuedConnection);
}

void HeldInput::sendNext() {
  isScheduled_ = false;
  if (closed_ > 0 || events_.empty()) return;
  const HeldEvent next = std::move(events_.front());
  events_.pop_front();
  // Its handler may run a loop, which gets the rest.
  scheduleNext();
  const QScopedValueRollback sending(sent_, next.get());
  next.send();
}

}  // namespace gui

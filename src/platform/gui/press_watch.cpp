/*
 * Calls back before a mouse press reaches a widget inside an area, then lets the press through,
 * drops it or has it repeated. The filter sits on the application, so it sees the press before the
 * receiver does. If the button came up during the callback, the stale press is swallowed, and
 * HeldInput repeats the click if the callback answered true.
 */
#include "platform/gui/press_watch.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>

#include "platform/gui/event_loop.h"
#include "platform/gui/held_input.h"
#include "platform/gui/widget.h"

namespace gui {

class PressWatch::Filter final : public QObject {
 public:
  Filter(QWidget* area, std::function<bool()> beforePress) : area_(area), beforePress_(std::move(beforePress)) {
    qApp->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick) return false;
    const auto* widget = qobject_cast<QWidget*>(receiver);
    const bool isInside = widget && area_ && (widget == area_ || area_->isAncestorOf(widget));
    if (!isInside || isInputBlocked(widget)) return false;

    const QPointer alive(receiver);
    const Qt::MouseButton button = static_cast<QMouseEvent*>(event)->button();
    const bool wasDown = QGuiApplication::mouseButtons().testFlag(button);
    // The filter may go meanwhile.
    const auto beforePress = beforePress_;
    const bool isMeant = beforePress();
    // The callback may have deleted the receiver; this must come before widget is used again.
    if (!alive) return true;
    // A button that was not down beforehand cannot have been released meanwhile, so its press goes
    // on.
    if (!wasDown || QGuiApplication::mouseButtons().testFlag(button)) return false;
    QWindow* const window = widget->window()->windowHandle();
    if (isMeant && window) HeldInput::instance().repeatClick(*window, static_cast<QMouseEvent&>(*event));
    return true;
  }

  const QPointer<QWidget> area_;
  const std::function<bool()> beforePress_;
};

PressWatch::PressWatch(Widget& area, std::function<bool()> beforePress)
    : filter_(std::make_unique<Filter>(area.native(), std::move(beforePress))) {}

PressWatch::~PressWatch() = default;

}  // namespace gui

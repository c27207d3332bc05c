/*
 * Filters the events of a QWidget and sends them as Messages to the Widget that owns it.
 * eventFilter() tries input first, then drags, painting, closing and changes of state, and its
 * answer decides whether Qt handles the event as well. Input is mostly kept from Qt, but travels
 * along in the message, so that a handler gets Qt's own behaviour by calling passOn(). A handler
 * may destroy its Widget meanwhile: once detach() has cleared widget_, later sends answer
 * kNotHandled.
 */
#include "platform/gui/event_funnel.h"

#include <QtGui/qevent.h>
#include <QAbstractScrollArea>
#include <QApplication>
#include <QMainWindow>
#include <QMenuBar>
#include <QPointer>
#include <cstdlib>
#include <unordered_map>

#include "platform/gui/event_translation.h"
#include "platform/gui/input.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/surface.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

// The constructor of a funnel adds its entry and detach() erases it, so widgetOf() finds no Widget
// that has been detached.
std::unordered_map<const QWidget*, Widget*>& widgets() {
  // Never destroyed: static objects may hold widgets.
  static auto* const map = new std::unordered_map<const QWidget*, Widget*>;
  return *map;
}

/// Stands behind each character that an input method commits: passing it on accepts the character.
class ComposedCharacter final : public QEvent {
 public:
  // Events start out accepted; this one must not, or a character that nobody passed on would count
  // as accepted.
  ComposedCharacter() : QEvent(QEvent::None) { ignore(); }
};

// Makes the protected viewportEvent() nameable, so that passOn() can call it on any scroll area;
// no object of this type is needed.
struct ScrollAreaAccess : QAbstractScrollArea {
  using QAbstractScrollArea::viewportEvent;
};

bool keyboardInUse = false;

/// The widget that was pressed last, unless a key has been pressed since.
QPointer<const QWidget> pressedWidget;

/// Qt counts two quick clicks as a double click wherever they go and whatever is typed between them.
bool isSecondPress(const QEvent& event, const QWidget* widget) {
  return event.type() == QEvent::MouseButtonDblClick && pressedWidget == widget;
}

/// Touchpads and fine wheels report fractions of a notch, which add up.
int32_t takeNotches(int32_t& remainder, int32_t turn) {
  // A change of direction drops the fraction so far. If a notch is 120, turns of 80 and 80 give 0
  // and 1 notches and leave 40; a turn of -50 then leaves -50, not -10.
  remainder = (turn > 0) == (remainder > 0) ? remainder + turn : turn;
  const int32_t notches = remainder / kWheelNotch;
  remainder -= notches * kWheelNotch;
  return notches;
}

bool isSwitchedOff(const QObject* receiver) { return !static_cast<const QWidget*>(receiver)->isEnabled(); }

}  // namespace

// As a child of the QWidget the funnel is deleted with it, and acceptsFiles() in the drop site's
// code finds it there. native_ must stay declared before surface_, whose initialisation empties
// the pointer that native_ is read from.
EventFunnel::EventFunnel(Widget& widget, std::shared_ptr<Surface> surface)
    : QObject(surface->widget()),
      widget_(&widget),
      native_(surface->widget()),
      surface_(std::move(surface)),
      selfDrawn_(widget.isSelfDrawn()) {
  widgets()[native_] = widget_;
  watch(native_);
  if (auto* area = qobject_cast<QAbstractScrollArea*>(native_)) watch(area->viewport());
}

EventFunnel::~EventFunnel() { detach(); }

// Cuts the tie from both ends; a second call, such as the destructor's, does nothing. Timers may
// still fire, but send() then drops their messages.
void EventFunnel::detach() {
  if (!widget_) return;
  widgets().erase(native_);
  dropSite_.setHandler(nullptr);
  std::exchange(widget_, nullptr)->funnel_ = nullptr;
}

Widget* EventFunnel::widgetOf(const QWidget* native) {
  const auto found = widgets().find(native);
  return found == widgets().end() ? nullptr : found->second;
}

bool EventFunnel::isKeyboardInUse() { return keyboardInUse; }

void EventFunnel::noteKeyPress() { pressedWidget = nullptr; }

void EventFunnel::watch(QWidget* part) {
  // Otherwise Qt reports movement only while a button is held.
  part->setMouseTracking(true);
  part->installEventFilter(this);
}

Result EventFunnel::passOn(const Message& message) {
  QEvent* event = message.nativeEvent;
  QObject* receiver = message.nativeReceiver;
  if (!event) return 0;
  // Acceptance is the only trace that passing on leaves for a self-drawn widget, which has no
  // receiver; onComposedText() and onContextMenu() look for it.
  event->accept();
  if (!receiver) return 0;
  // A viewport's events are handled by its scroll area.
  auto* area = qobject_cast<QAbstractScrollArea*>(receiver->parent());
  if (area && area->viewport() == receiver && (area->*&ScrollAreaAccess::viewportEvent)(event)) return 0;
  // Called directly, since sendEvent() would run the event filters again and bring the event back
  // to this funnel.
  receiver->event(event);
  return 0;
}

Result EventFunnel::send(Message message, QObject* receiver, QEvent* event) {
  if (!widget_) return kNotHandled;
  if (message.time == 0) message.time = messageTime();
  message.nativeEvent = event;
  // A plain QWidget has nothing to add, except for moving the focus on Tab.
  message.nativeReceiver = selfDrawn_ ? nullptr : receiver;
  return widget_->send(message);
}

bool EventFunnel::eventFilter(QObject* receiver, QEvent* event) {
  // Without a handler, only drags are dealt with here, and Qt keeps the rest.
  if (!widget_ || !widget_->handler()) {
    return widget_ && dropSite_.handle(*event, *widget_);
  }
  if (onInput(receiver, *event)) {
    // Accepted, it does not travel on to the parent's funnel.
    event->accept();
    return true;
  }
  if (!widget_) return false;
  if (dropSite_.handle(*event, *widget_)) return true;
  // The viewport has paint and resize events of its own, which must not be reported as the
  // widget's.
  if (receiver != native_) return false;
  if (event->type() == QEvent::Paint) return onPaint(static_cast<QPaintEvent&>(*event));
  if (event->type() == QEvent::Close && native_->isWindow()) {
    // Ignored beforehand, the close takes effect only if the handler passes it on or answers
    // kNotHandled, which leaves it to Qt.
    event->ignore();
    return send({.code = MessageCode::kClose}, receiver, event) != kNotHandled;
  }
  onStateChange(*event);
  return false;
}

bool EventFunnel::onInput(QObject* receiver, QEvent& event) {
  if (isMouseEvent(event)) {
    if (event.type() == QEvent::MouseButtonPress) keyboardInUse = false;
    Message message = mouseMessage(static_cast<QMouseEvent&>(event), native_);
    // QWidget itself turns down mouse input while it is disabled, so that is left to Qt.
    if (message.code == MessageCode::kNone || isSwitchedOff(receiver)) return false;
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    // After a press elsewhere or a key, a double click is sent as a plain press, and the next one
    // is measured against this widget.
    if (isPress && !isSecondPress(event, native_)) {
      message = asFirstPress(message);
      pressedWidget = native_;
      // The Qt controls take the focus by themselves; a self-drawn pane is given it here.
      if (selfDrawn_) widget_->setFocus();
    }
    send(message, receiver, &event);
    return true;
  }
  switch (event.type()) {
    case QEvent::Wheel:
      return !isSwitchedOff(receiver) && onWheel(receiver, static_cast<QWheelEvent&>(event));
    case QEvent::KeyPress:
      return onKeyPress(receiver, static_cast<QKeyEvent&>(event));
    case QEvent::KeyRelease:
      send(keyMessage(static_cast<QKeyEvent&>(event)), receiver, &event);
      return true;
    case QEvent::InputMethod:
      return onComposedText(receiver, static_cast<QInputMethodEvent&>(event));
    case QEvent::ContextMenu:
      if (isSwitchedOff(receiver)) return false;
      onContextMenu(receiver, static_cast<QContextMenuEvent&>(event));
      return true;
    default:
      return false;
  }
}

bool EventFunnel::onWheel(QObject* receiver, QWheelEvent& event) {
  const int32_t turn = event.angleDelta().y();
  const int32_t sideways = event.angleDelta().x();
  if (std::abs(sideways) > std::abs(turn)) return onSidewaysWheel(sideways);
  if (turn == 0) return false;
  const int32_t notches = takeNotches(wheelRemainder_.ry(), turn);
  // Until a notch is full, a Qt control still gets the event and can scroll by the fraction.
  if (notches == 0) return selfDrawn_;
  Message message = pointerMessage(MessageCode::kMouseWheel, event, native_);
  message.value = notches * kWheelNotch;
  send(message, receiver, &event);
  return true;
}

/// Scrolls the nearest pane that can. A Qt control does that by itself.
bool EventFunnel::onSidewaysWheel(int32_t turn) {
  if (!selfDrawn_) return false;
  const int32_t notches = takeNotches(wheelRemainder_.rx(), turn);
  const Message step{.code = MessageCode::kHorizontalScroll,
                     .scroll = notches > 0 ? ScrollCode::kLineUp : ScrollCode::kLineDown};
  // One message for each notch: -3 sends kLineDown three times.
  for (int32_t left = std::abs(notches); left > 0; --left) send(step);
  return true;
}

/// The keys of the context menu and of the menu bar, for which Qt has no event on this platform.
bool EventFunnel::opensMenu(QObject* receiver, const QKeyEvent& event) {
  if (event.key() != Qt::Key_F10) return false;
  if (event.modifiers() == Qt::ShiftModifier && !isSwitchedOff(receiver)) {
    const QPoint middle = native_->rect().center();
    QContextMenuEvent menu(QContextMenuEvent::Keyboard, middle, native_->mapToGlobal(middle));
    onContextMenu(receiver, menu);
    return true;
  }
  const auto* window = qobject_cast<const QMainWindow*>(native_->window());
  // menuWidget() and not menuBar(), which would create a bar where there is none.
  auto* bar = window ? qobject_cast<QMenuBar*>(window->menuWidget()) : nullptr;
  if (event.modifiers() != Qt::NoModifier || !bar || bar->actions().isEmpty()) return false;
  bar->setActiveAction(bar->actions().first());
  return true;
}

bool EventFunnel::onKeyPress(QObject* receiver, QKeyEvent& event) {
  keyboardInUse = true;
  if (opensMenu(receiver, event)) return true;
  Message message = keyMessage(event);
  if (!message.isCharacter) {
    if (message.key == 0) return false;
    send(message, receiver, &event);
    if (message.key == kKeyF1 && message.keyState == 0) send({.code = MessageCode::kHelp});
    return true;
  }
  // Sent without the event, so passing on the key itself does nothing; Qt gets it with the last
  // character.
  send(message);
  message.code = MessageCode::kChar;
  const std::u16string text = typedText(event);
  for (size_t i = 0; i < text.size(); ++i) {
    message.key = text[i];
    // Qt's handler takes the whole text at once, so only the last unit can pass it on.
    send(message, receiver, i + 1 == text.size() ? &event : nullptr);
  }
  return true;
}

bool EventFunnel::onComposedText(QObject* receiver, QInputMethodEvent& event) {
  // What the committed text replaces must be gone first, since a pane may insert the characters itself.
  if (!selfDrawn_ && !event.commitString().isEmpty()) {
    QInputMethodEvent removal;
    removal.setCommitString({}, event.replacementStart(), event.replacementLength());
    receiver->event(&removal);
    // Resets the replaced range to nothing, or the final delivery below would delete a second
    // time.
    event.setCommitString(event.commitString());
  }
  QString accepted;
  for (const QChar unit : QString(event.commitString())) {
    ComposedCharacter character;
    // If the handler passes on only the second unit of "ab", Qt inserts just "b".
    send({.code = MessageCode::kChar, .key = unit.unicode(), .isCharacter = true}, nullptr, &character);
    if (character.isAccepted()) accepted += unit;
  }
  if (selfDrawn_) return true;
  event.setCommitString(accepted, event.replacementStart(), event.replacementLength());
  // Needed even with no accepted character, as the event also carries the text still being
  // composed.
  receiver->event(&event);
  return true;
}

void EventFunnel::onContextMenu(QObject* receiver, QContextMenuEvent& event) {
  Message message{.code = MessageCode::kContextMenu,
                  .screenPosition = fromQt(event.globalPos()),
                  .fromKeyboard = event.reason() == QContextMenuEvent::Keyboard};
  // Worked out from the global point, as the event's own position may refer to a viewport.
  message.position = fromQt(native_->mapFromGlobal(event.globalPos()));
  event.ignore();
  send(message, receiver, &event);
  // A self-drawn widget that passes it on leaves the menu to its parent.
  if (selfDrawn_ && event.isAccepted() && widget_ && !native_->isWindow() && native_->parentWidget()) {
    QContextMenuEvent forParent(event.reason(), native_->mapToParent(event.pos()), event.globalPos(),
                                event.modifiers());
    // Goes through the parent's event filters, so a funnel there reports the menu to its own
    // Widget, which may pass it further up.
    QApplication::sendEvent(native_->parentWidget(), &forParent);
  }
}

void EventFunnel::paintInvalid() {
  if (!selfDrawn_) return;
  surface_->validate([&](const Rect& area, bool erase) {
    if (erase) send({.code = MessageCode::kEraseBackground, .area = area});
    send({.code = MessageCode::kPaint, .erase = erase, .area = area});
  });
}

bool EventFunnel::onPaint(QPaintEvent& event) {
  if (selfDrawn_) {
    paintInvalid();
  } else {
    // What lies on top of a control is drawn afresh with it.
    surface_->discard();
    Result result = kNotHandled;
    surface_->validate(
        [&](const Rect& area, bool) { result = send({.code = MessageCode::kPaint, .area = area}, native_, &event); });
    // Still kNotHandled if no area was reported; either way Qt then paints the control itself.
    if (result == kNotHandled) return false;
  }
  surface_->present(event.region());
  return true;
}

void EventFunnel::onStateChange(QEvent& event) {
  switch (event.type()) {
    case QEvent::Enter:
      if (QGuiApplication::mouseButtons() == Qt::NoButton) showCursor(Cursor::kArrow);
      break;
    case QEvent::Leave:
      if (QGuiApplication::mouseButtons() == Qt::NoButton) showCursor(Cursor::kArrow);
      send({.code = MessageCode::kMouseLeave});
      break;
    case QEvent::FocusIn:
    case QEvent::FocusOut:
      // A menu borrows the keyboard without moving the focus.
      if (const Qt::FocusReason reason = static_cast<QFocusEvent&>(event).reason();
          reason == Qt::PopupFocusReason || reason == Qt::MenuBarFocusReason) {
        break;
      }
      send({.code = event.type() == QEvent::FocusIn ? MessageCode::kSetFocus : MessageCode::kKillFocus});
      break;
    case QEvent::WindowActivate:
      // Qt passes this on to child widgets too, which are not what was activated.
      if (native_->isWindow()) send({.code = MessageCode::kActivate});
      break;
    case QEvent::WindowDeactivate:
      if (native_->isWindow()) send({.code = MessageCode::kDeactivate});
      break;
    case QEvent::Move:
      if (native_->isWindow()) send({.code = MessageCode::kMove, .position = fromQt(native_->pos())});
      break;
    case QEvent::Resize:
      send({.code = MessageCode::kSize, .area = fromQt(native_->rect())});
      break;
    case QEvent::Hide:
      surface_->discard();
      break;
    default:
      break;
  }
}

void EventFunnel::startWidgetTimer(int32_t id, std::chrono::milliseconds period) {
  // Without this, an old timer under the same id would run on with no entry left to stop it by.
  stopWidgetTimer(id);
  timers_[id] = startTimer(period);
}

void EventFunnel::stopWidgetTimer(int32_t id) {
  if (const auto timer = timers_.extract(id)) killTimer(timer.mapped());
}

void EventFunnel::timerEvent(QTimerEvent* event) {
  // The map leads from the caller's id to Qt's, so the way back is a search; an id without an
  // entry is ignored.
  const auto timer = std::ranges::find(timers_, event->timerId(), &decltype(timers_)::value_type::second);
  if (timer != timers_.end()) send({.code = MessageCode::kTimer, .value = timer->first});
}

}  // namespace gui

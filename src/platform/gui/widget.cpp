/*
 * Ties a QWidget to a Surface, which holds its pixels, and an EventFunnel, which turns its events
 * into messages. Both constructors end in attach(), which creates these two. Messages go through
 * send() to the handler, through notifyParent() to the next Widget above, and through passOn()
 * back to Qt. Qt may destroy the QWidget before the Widget, so methods look at native() or funnel_
 * before they use them, while the Surface remains for the port.
 */
#include "platform/gui/widget.h"

#include <QLabel>
#include <QLineEdit>
#include <QWidget>

#include "platform/gui/accessibility.h"
#include "platform/gui/application.h"
#include "platform/gui/event_funnel.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/surface.h"
#include "platform/gui/typing_guard.h"

namespace gui {
namespace {

QWidget* nativeOf(const Widget* widget) { return widget ? widget->native() : nullptr; }

void setPaletteColor(QWidget* widget, std::initializer_list<QPalette::ColorRole> roles, Color color) {
  if (!widget) return;
  QPalette palette = widget->palette();
  // The disabled group keeps the theme's grey.
  for (const QPalette::ColorRole role : roles) {
    palette.setColor(QPalette::Active, role, toQt(color));
    palette.setColor(QPalette::Inactive, role, toQt(color));
  }
  widget->setPalette(palette);
}

}  // namespace

Widget::Widget(Widget* parent, bool transparent) : selfDrawn_(true) {
  ensureApplication();
  auto* widget = new QWidget(nativeOf(parent));
  // Tells Qt that painting covers every pixel, so that it need not draw what lies behind. A
  // transparent widget needs that drawn.
  widget->setAttribute(Qt::WA_OpaquePaintEvent, !transparent);
  makeAccessible(*widget);
  attach(widget, transparent);
}

// Of the focus policy only the bit for clicks is kept: StrongFocus, 11, becomes ClickFocus, 2, and
// a control that took only Tab gets no focus from either.
Widget::Widget(std::unique_ptr<QWidget> native, Widget* parent) : selfDrawn_(false) {
  if (parent) native->setParent(parent->native());
  // The commander chain decides where Tab goes.
  native->setFocusPolicy(Qt::FocusPolicy(native->focusPolicy() & Qt::ClickFocus));
  // From here on the QWidget belongs to its Qt parent, if it has one, and otherwise goes when
  // ~Widget() deletes it.
  attach(native.release(), true);
}

void Widget::attach(QWidget* native, bool transparent) {
  native->hide();
  // The empty deleter leaves the lifetime alone. Locking a weak() pointer tells whether the widget
  // still exists, but does not keep it alive.
  self_ = std::shared_ptr<Widget>(this, [](Widget*) {});
  surface_ = std::make_shared<Surface>(native, transparent);
  funnel_ = new EventFunnel(*this, surface_);
}

// The weak pointers expire and the funnel is detached before hide(), whose events must not meet a
// half-destroyed Widget. deleteLater() lets an event that is still running in the QWidget end
// first. Without the application no loop would carry that out, so the QWidget is left alone.
Widget::~Widget() {
  self_.reset();
  if (funnel_) funnel_->detach();
  QWidget* widget = native();
  if (!widget || !QCoreApplication::instance()) return;
  widget->hide();
  widget->deleteLater();
}

QWidget* Widget::native() const { return surface_->widget(); }

// Starts with `native` itself and climbs, so an inner part of an adopted control leads to the
// Widget around it. Null if there is none.
Widget* Widget::containing(const QWidget* native) {
  for (; native; native = native->parentWidget()) {
    if (Widget* widget = EventFunnel::widgetOf(native)) return widget;
  }
  return nullptr;
}

Result Widget::send(Message message) {
  message.window = this;
  // The handler may destroy this widget, so nothing here touches a member after the call.
  return handler_ ? handler_->handleMessage(message) : kNotHandled;
}

Result Widget::notifyParent(Message message) {
  message.source = this;
  Widget* receiver = parent();
  // send() makes the parent the message's window, and the source set above still tells who sent
  // it.
  return receiver ? receiver->send(message) : kNotHandled;
}

Result Widget::passOn(const Message& message) { return EventFunnel::passOn(message); }

void Widget::watchPart(QWidget* part) {
  if (funnel_) funnel_->watch(part);
}

Widget* Widget::parent() const { return native() ? containing(native()->parentWidget()) : nullptr; }

// What counts is isHidden() and not isVisible(): a widget that was shown inside a window still
// closed is not hidden itself, and has to appear with its new parent. Without a parent it stays
// hidden, as it would turn into a window of its own.
void Widget::setParent(Widget* parent) {
  QWidget* widget = native();
  if (!widget || widget->parentWidget() == nativeOf(parent)) return;
  // Qt hides a widget that changes its parent, and forgets its place.
  const bool shown = !widget->isHidden() && parent;
  const QPoint place = widget->pos();
  widget->setParent(nativeOf(parent));
  widget->move(place);
  widget->setVisible(shown);
}

Rect Widget::frame() const { return native() ? fromQt(native()->geometry()) : Rect{}; }
Size Widget::size() const { return frame().size(); }

void Widget::move(Point corner) {
  if (native()) native()->move(toQt(corner));
}

void Widget::resize(Size size) {
  // Negative sides become 0, so that -5 by 20 is set as 0 by 20.
  if (native()) native()->resize(toQt(size).expandedTo({0, 0}));
}

void Widget::raise() {
  if (native()) native()->raise();
}

void Widget::lower() {
  if (native()) native()->lower();
}

Point Widget::toScreen(Point point) const { return native() ? fromQt(native()->mapToGlobal(toQt(point))) : point; }
Point Widget::fromScreen(Point point) const { return native() ? fromQt(native()->mapFromGlobal(toQt(point))) : point; }

void Widget::setVisible(bool visible) {
  if (native()) native()->setVisible(visible);
}

bool Widget::isVisible() const { return native() && native()->isVisible(); }

void Widget::setEnabled(bool enabled) {
  if (native()) native()->setEnabled(enabled);
}

bool Widget::isEnabled() const { return native() && native()->isEnabled(); }

// The attribute belongs to the whole window, and is set before the focus moves, so that the
// control already finds it when it gets the focus.
void Widget::setFocus() {
  if (!native()) return;
  // Qt's controls mark the focus only in a window where it was moved by a key.
  native()->window()->setAttribute(Qt::WA_KeyboardFocusChange, EventFunnel::isKeyboardInUse());
  moveKeyboard(*native());
}

bool Widget::hasFocus() const { return native() && native()->hasFocus(); }

void Widget::activateWindow() {
  if (native()) native()->activateWindow();
}

void Widget::setCursor(Cursor cursor) {
  if (native()) native()->setCursor(toQt(cursor));
}

void Widget::setFont(const Font& font) {
  // A self-drawn widget has no use for it, and its children would inherit it.
  if (native() && !selfDrawn_) native()->setFont(font.native());
}

void Widget::setTextColor(Color color) {
  setPaletteColor(native(), {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}, color);
}

void Widget::setBackgroundColor(Color color) {
  setPaletteColor(native(), {QPalette::Window}, color);
  // A container would pass the colour of fields on to those inside it.
  for (const char* field : {"QLineEdit", "QAbstractScrollArea", "QComboBox", "QAbstractSpinBox"}) {
    // Fields paint their background with Base, not Window. inherits() goes by class name and
    // covers derived classes, such as QTextEdit among the scroll areas.
    if (native() && native()->inherits(field)) setPaletteColor(native(), {QPalette::Base}, color);
  }
  // A label doesn't fill its background by itself, and the colour would not show.
  if (auto* label = qobject_cast<QLabel*>(native())) label->setAutoFillBackground(true);
}

// Only the horizontal part changes: a label centred vertically stays so when it is aligned to the
// right. For other controls both casts give null, and nothing happens.
void Widget::setTextAlignment(Alignment alignment) {
  const auto align = [&](auto* control) {
    if (control) control->setAlignment((control->alignment() & Qt::AlignVertical_Mask) | toQt(alignment));
  };
  align(qobject_cast<QLabel*>(native()));
  align(qobject_cast<QLineEdit*>(native()));
}

Port& Widget::port() { return *surface_; }
void Widget::invalidate(bool erase) { invalidate(Rect::at({}, size()), erase); }
void Widget::invalidate(const Rect& area, bool erase) { invalidate(Region(area), erase); }
void Widget::invalidate(const Region& area, bool erase) { surface_->invalidate(area.native(), erase); }
void Widget::scrollPixels(int32_t dx, int32_t dy) { scrollPixels(dx, dy, Rect::at({}, size())); }

void Widget::scrollPixels(int32_t dx, int32_t dy, const Rect& area) { surface_->scroll(dx, dy, toQt(area)); }

void Widget::paintNow() {
  if (!isVisible() || !funnel_) return;
  const std::shared_ptr<Surface> surface = surface_;  // The handler may destroy this widget.
  // The handler draws into the surface first, and flush() then brings that on screen. After this
  // call only the local pointer may be used.
  funnel_->paintInvalid();
  surface->flush();
}

Image Widget::grab() { return native() ? Image(native()->grab().toImage()) : Image(); }

void Widget::startTimer(int32_t id, std::chrono::milliseconds period) {
  if (funnel_) funnel_->startWidgetTimer(id, period);
}

// Whether Qt lets drags in is asked of the drop site, not told by `handler`, since accepting files
// goes through the same site. A funnel that is set implies a living QWidget, whose child it is, so
// native() needs no check.
void Widget::setDropHandler(DropHandler* handler) {
  if (!funnel_) return;
  funnel_->dropSite().setHandler(handler);
  native()->setAcceptDrops(funnel_->dropSite().isActive());
}

void Widget::setAcceptsFiles(bool accept) {
  if (!funnel_) return;
  funnel_->dropSite().setAcceptsFiles(accept);
  native()->setAcceptDrops(funnel_->dropSite().isActive());
}

}  // namespace gui

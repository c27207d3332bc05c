/*
 * Puts a Qt frame around a content widget and turns the frame's events into messages for that
 * content. Both factories go through assemble, which builds the Parts that the shell owns; the
 * frame, the timer and the session callbacks hold only weak links, so they fall silent once the
 * shell has gone. Frame::event lets Qt act first, then handleFrameEvent tells the content and
 * refits it. A size set by the program must be in requestedSize before the frame is resized,
 * because handleResize takes another size for the user's doing.
 */
#include "platform/gui/window_shell.h"

#include <QtGui/qevent.h>

#include <QApplication>
#include <QLayout>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScreen>
#include <QSessionManager>
#include <QSizeGrip>
#include <QStyle>
#include <QWindow>

#include "platform/gui/application.h"
#include "platform/gui/color_change.h"
#include "platform/gui/event_funnel.h"
#include "platform/gui/image.h"
#include "platform/gui/native_menu.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/screen.h"
#include "platform/gui/widget.h"
#include "platform/gui/window_activation.h"
#include "platform/gui/window_shell_parts.h"

namespace gui {
namespace {

using Parts = WindowShell::Parts;

// The window manager does not say when the user lets go of a border, so a pause stands for it.
constexpr std::chrono::milliseconds kResizePause{250};

struct FrameLink {
  // The frame widget can outlive its shell, since its deletion may be put off. The link then locks
  // to null and no more messages are sent.
  std::weak_ptr<Parts> parts;

  virtual ~FrameLink() = default;
};

template <class Base>
class Frame final : public Base, public FrameLink {
 public:
  using Base::Base;

 protected:
  bool event(QEvent* event) override {
    // Copied first, since the event may be the one that deletes this widget.
    const std::weak_ptr<Parts> link = parts;
    // Qt goes first, so that handleFrameEvent reads the new size and state. Close is kept from it,
    // since the default handling would accept the event and hide the window.
    const bool wanted = event->type() != QEvent::Close && Base::event(event);
    // Holds the Parts through the call, in which a message may destroy the shell.
    const std::shared_ptr<Parts> held = link.lock();
    return (held && held->frame && held->handleFrameEvent(*event)) || wanted;
  }
  // The commander chain owns the Tab order.
  bool focusNextPrevChild(bool) override { return false; }
};

// CustomizeWindowHint drops Qt's default hints, so that the style alone decides on the buttons.
// Without a close box the system menu goes too.
Qt::WindowFlags boxFlagsOf(const WindowStyle& style) {
  Qt::WindowFlags flags = Qt::CustomizeWindowHint | Qt::WindowTitleHint;
  if (style.closeBox) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
  flags.setFlag(Qt::WindowMinimizeButtonHint, style.minimizeBox);
  flags.setFlag(Qt::WindowMaximizeButtonHint, style.maximizeBox);
  return flags;
}

Qt::WindowFlags topLevelFlagsOf(const WindowStyle& style) {
  switch (style.role) {
    case WindowRole::kDialog:
      return Qt::Dialog | boxFlagsOf(style);
    case WindowRole::kTool:
      return Qt::Tool | boxFlagsOf(style);
    case WindowRole::kFrameless:
      return (Qt::Dialog | Qt::FramelessWindowHint).setFlag(Qt::WindowStaysOnTopHint, style.topmost);
    case WindowRole::kTip:
      return Qt::ToolTip;
    default:
      return (Qt::Window | boxFlagsOf(style)).setFlag(Qt::WindowStaysOnTopHint, style.topmost);
  }
}

// A window minimized from the maximized state can have both flags, so the minimized one is tested
// first.
WindowState stateOf(const QWidget& frame) {
  if (frame.isMinimized()) return WindowState::kMinimized;
  return frame.isMaximized() ? WindowState::kMaximized : WindowState::kNormal;
}

template <class Base>
std::shared_ptr<Parts> assemble(Frame<Base>* frame, Widget& content, const WindowStyle& style) {
  auto parts = std::make_shared<Parts>();
  parts->content = content.weak();
  parts->style = style;
  parts->frame = frame;
  // The Parts own the timer, so a strong pointer in its callback would keep them alive for ever.
  parts->resizePause = std::make_unique<Timer>([weak = std::weak_ptr(parts)] {
    if (const auto held = weak.lock()) held->tell({.code = MessageCode::kExitSizeMove});
  });
  // Qt hides a widget that gets a new parent, which is why it is shown again below.
  content.native()->setParent(frame);
  content.native()->move(0, 0);
  content.setVisible(true);
  // Linked last: events that reach the frame while it is put together find no Parts and send no
  // messages.
  frame->parts = parts;
  return parts;
}

void listenToSession(QWidget* frame, const std::weak_ptr<Parts>& weak) {
  QObject::connect(qApp, &QGuiApplication::applicationStateChanged, frame, [weak](Qt::ApplicationState state) {
    if (const auto parts = weak.lock()) {
      parts->tell({.code = MessageCode::kActivateApp, .value = state == Qt::ApplicationActive});
    }
  });
  // The main window speaks for those that it owns.
  if (frame->parentWidget()) return;
  QObject::connect(qApp, &QGuiApplication::commitDataRequest, frame, [weak](QSessionManager& session) {
    const auto parts = weak.lock();
    // Only an answer of 0 cancels the end of the session. The content isn't asked when the session
    // allows no interaction.
    if (parts && session.allowsInteraction() && parts->tell({.code = MessageCode::kQueryEndSession}) == 0) {
      session.cancel();
    }
  });
}

/// Qt tells only the windows themselves.
void tellNewColors(const QWidget& window) {
  noteThemeColors();
  // Collected before the first message goes out, since a handler may destroy widgets and leave the
  // pointers from findChildren dangling.
  std::vector<std::weak_ptr<Widget>> widgets;
  for (const QWidget* native : window.findChildren<QWidget*>()) {
    if (const Widget* widget = EventFunnel::widgetOf(native)) widgets.push_back(widget->weak());
  }
  for (const auto& entry : widgets) {
    if (Widget* widget = entry.lock().get()) widget->send({.code = MessageCode::kColorsChanged});
  }
}

/// Some window managers leave a full-screen window above all that don't belong to it, even the one that takes the keys.
void keepAboveFullScreen(QWidget& window) {
  const QWidget* active = QApplication::activeWindow();
  if (!active || active == &window || !active->isFullScreen()) return;
  window.winId();  // which makes its handle
  window.windowHandle()->setTransientParent(active->windowHandle());
}

}  // namespace

Result Parts::tell(const Message& message) const {
  Widget* widget = content.lock().get();
  return widget ? widget->send(message) : kNotHandled;
}

bool Parts::handleFrameEvent(QEvent& event) {
  switch (event.type()) {
    case QEvent::Close:
      // Qt takes an ignored close event as a refusal, so the window stays until the content acts
      // on kClose.
      event.ignore();
      tell({.code = MessageCode::kClose});
      return true;
    case QEvent::Move:
      tell({.code = MessageCode::kMove, .position = fromQt(frame->pos())});
      break;
    case QEvent::Resize:
      handleResize();
      break;
    case QEvent::Show:
    case QEvent::ContentsRectChange:
      fitContent();
      break;
    case QEvent::WindowStateChange:
      // Comes before the message, so that the content is already fitted when it hears of the new
      // state.
      fitContent();
      tell({.code = MessageCode::kStateChange, .value = static_cast<int32_t>(stateOf(*frame))});
      break;
    case QEvent::ActivationChange:
      // This event follows the top-level window, not the choice among MDI children, so a child
      // sends nothing here.
      if (!mdiChild) tell({.code = frame->isActiveWindow() ? MessageCode::kActivate : MessageCode::kDeactivate});
      break;
    case QEvent::ApplicationPaletteChange:
      // The top-level window's search also covers its MDI children, which would otherwise be told
      // twice.
      if (frame->isWindow()) tellNewColors(*frame);
      break;
    default:
      break;
  }
  return false;
}

// An MDI child draws its own border inside the widget, while the window manager draws that of a
// top-level window outside it. There only the menu bar counts: if it is 24 high, a frame widget of
// 640 by 480 leaves 640 by 456.
QMargins Parts::contentMargins() const {
  if (mdiChild) return frame->contentsMargins();
  return {0, menuBar ? menuBar->sizeHint().height() : 0, 0, 0};
}

void Parts::fitContent() {
  const Widget* widget = content.lock().get();
  if (!widget || !widget->native()) return;
  // A minimized MDI child may still show its title bar in the area, so the content is hidden by
  // itself.
  if (mdiChild) widget->native()->setVisible(!frame->isMinimized());
  if (frame->isMinimized()) return;
  const QRect area = frame->rect().marginsRemoved(contentMargins());
  if (grip) {
    // QRect's bottom right is the last pixel inside: in an area of 640 by 480 at the origin, a
    // grip of 16 by 16 goes to (639, 479) - (15, 15) = (624, 464). It is a sibling of the content,
    // which would cover it if it were not raised.
    grip->move(area.bottomRight() - grip->rect().bottomRight());
    grip->setEnabled(!frame->isMaximized());
    grip->raise();
  }
  if (scroller) {
    scroller->place(*widget->native(), area, neededSize());
  } else {
    widget->native()->setGeometry(area);
  }
}

QSize Parts::frameSizeFor(QSize contentSize) const {
  return (scroller ? scroller->areaFor(contentSize, neededSize()) : contentSize).grownBy(contentMargins());
}

/// A window that has grown may now reach below the screen.
void Parts::liftOntoScreen() const {
  const QRect screen = frame->screen()->availableGeometry();
  const QRect outside = frame->frameGeometry();
  // The + 1 is there because QRect::bottom is the last row inside. On a screen with rows 0 to
  // 1079, a window 800 high belongs at 280 or above: one at 400 moves up, one at 100 stays. One
  // 1200 high would get -120, so the screen's top is used and its title remains in reach.
  const int top = std::max(screen.bottom() - outside.height() + 1, screen.top());
  if (top < outside.top()) frame->move(outside.left(), top);
}

void Parts::applyLimits(QSize contentSize) {
  // Must be set first, as neededSize reads it for a window that is not resizable. Minimum and
  // maximum then come out equal, which is what keeps the user from resizing it.
  fixedSize = contentSize;
  const QSize limit(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
  frame->setMinimumSize(frameSizeFor(neededSize()));
  // The margins may push the maximum past QWIDGETSIZE_MAX, the largest that Qt takes, hence the
  // bound.
  frame->setMaximumSize(frameSizeFor(style.resizable ? maximum : contentSize).boundedTo(limit));
}

void Parts::handleResize() {
  // Sizes that come from setContentSize, from maximizing or minimizing, or while the window is
  // hidden are not the user's.
  const bool byUser = frame->isVisible() && frame->size() != requestedSize && stateOf(*frame) == WindowState::kNormal;
  if (byUser) {
    // While the timer runs, a further step belongs to the same drag, so kEnterSizeMove is sent
    // once. The timer's callback sends the matching kExitSizeMove.
    if (!resizePause->isRunning()) tell({.code = MessageCode::kEnterSizeMove});
    resizePause->startOnce(kResizePause);
    tell({.code = MessageCode::kSizing, .area = Rect::at({}, fromQt(frame->size().shrunkBy(contentMargins())))});
  }
  fitContent();
}

Widget* contentOfFrame(const QWidget* frame) {
  const auto* link = dynamic_cast<const FrameLink*>(frame);
  const std::shared_ptr<Parts> parts = link ? link->parts.lock() : nullptr;
  return parts ? parts->content.lock().get() : nullptr;
}

std::unique_ptr<WindowShell> WindowShell::makeTopLevel(Widget& content, const WindowStyle& style, WindowShell* owner) {
  ensureApplication();
  // If the owner is an MDI child, the top-level window around it becomes the parent.
  QWidget* parent = owner && owner->native() ? owner->native()->window() : nullptr;
  // A QMainWindow, because a maximized MDI child puts its buttons into the menu bar of one.
  auto* frame = new Frame<QMainWindow>(parent, topLevelFlagsOf(style));
  // Keeps the layout from setting limits of its own beside those of applyLimits.
  frame->layout()->setSizeConstraint(QLayout::SetNoConstraint);
  frame->setContextMenuPolicy(Qt::NoContextMenu);
  frame->setAttribute(Qt::WA_ShowWithoutActivating, style.role == WindowRole::kTip);
  auto parts = assemble(frame, content, style);
  const bool hasBorder = style.role != WindowRole::kFrameless && style.role != WindowRole::kTip;
  if (hasBorder) parts->scroller = std::make_unique<ContentScroller>(*frame);
  listenToSession(frame, parts);
  return std::unique_ptr<WindowShell>(new WindowShell(std::move(parts)));
}

std::unique_ptr<WindowShell> WindowShell::makeMdiChild(Widget& content, const WindowStyle& style, Widget& area) {
  auto* mdiArea = qobject_cast<QMdiArea*>(area.native());
  // Null when `area` is not backed by a QMdiArea; nothing has been created by then.
  if (!mdiArea) return nullptr;
  auto* frame = new Frame<QMdiSubWindow>();
  mdiArea->addSubWindow(frame, Qt::SubWindow | boxFlagsOf(style));
  frame->layout()->setSizeConstraint(QLayout::SetNoConstraint);
  frame->hide();
  // The commander chain owns the accelerators.
  for (QAction* action : frame->actions()) action->setShortcuts(QList<QKeySequence>());
  auto parts = assemble(frame, content, style);
  parts->mdiChild = true;
  return std::unique_ptr<WindowShell>(new WindowShell(std::move(parts)));
}

WindowShell::WindowShell(std::shared_ptr<Parts> parts) : parts_(std::move(parts)) {}

WindowShell::~WindowShell() {
  // Comes first, so that hiding the frame and the events that still reach it send the content
  // nothing.
  parts_->content.reset();
  if (!parts_->frame) return;
  parts_->frame->hide();
  deleteAfterKeys(*parts_->frame);
}

QWidget* WindowShell::native() const { return parts_->frame; }

bool WindowShell::isMdiChild() const { return parts_->mdiChild; }

void WindowShell::setTitle(std::u16string_view title) {
  if (native()) native()->setWindowTitle(toQt(title));
  parts_->title = title;
}

std::u16string WindowShell::title() const { return parts_->title; }

Rect WindowShell::frame() const { return native() ? fromQt(native()->frameGeometry()) : Rect(); }

Rect WindowShell::frameOnScreen() const {
  if (!native() || !isMdiChild()) return frame();
  // An MDI child's own geometry is relative to the MDI area, so its corner is mapped to the
  // screen. Its size already includes the border.
  return Rect::at(fromQt(native()->mapToGlobal(QPoint())), fromQt(native()->size()));
}

Rect WindowShell::workAreaOfScreen() const {
  return native() ? fromQt(native()->screen()->availableGeometry()) : workArea();
}

Size WindowShell::contentSize() const {
  const Widget* content = parts_->content.lock().get();
  return content ? content->size() : Size();
}

void WindowShell::move(Point corner) {
  if (native()) native()->move(toQt(corner));
}

void WindowShell::setContentSize(Size size) {
  if (!native()) return;
  // Resizing sends messages at once, and one of them may destroy this shell.
  const std::shared_ptr<Parts> parts = parts_;
  const int height = parts->requestedSize.height();
  parts->applyLimits(toQt(size));
  // Set before the resize, so that handleResize finds the size it expects and sends no kSizing.
  parts->requestedSize = parts->frameSizeFor(toQt(size));
  parts->frame->resize(parts->requestedSize);
  // Needed even if the size stays the same, as Qt then sends no resize event although the limits
  // may have changed.
  parts->fitContent();
  if (parts->scroller && parts->frame->isVisible() && parts->requestedSize.height() > height) parts->liftOntoScreen();
}

void WindowShell::setContentLimits(Size minimum, Size maximum) {
  parts_->minimum = toQt(minimum);
  parts_->maximum = toQt(maximum);
  // Applies the limits around the present size. A window that is not resizable is thus fixed at
  // the size it has now.
  if (native()) parts_->applyLimits(toQt(contentSize()));
}

void WindowShell::setVisible(bool visible) {
  if (!native()) return;
  if (visible && !isMdiChild() && !native()->isFullScreen()) keepAboveFullScreen(*native());
  native()->setVisible(visible);
}

bool WindowShell::canScroll() const { return parts_->scroller && parts_->scroller->canScroll(); }

void WindowShell::scroll(bool down) {
  if (canScroll()) parts_->scroller->scroll(down);
}

bool WindowShell::isVisible() const { return native() && native()->isVisible(); }

WindowState WindowShell::state() const { return native() ? stateOf(*native()) : WindowState::kNormal; }

void WindowShell::setState(WindowState state) {
  if (!native()) return;
  constexpr Qt::WindowState kStates[] = {Qt::WindowNoState, Qt::WindowMinimized, Qt::WindowMaximized};
  // The table is indexed by WindowState, so both must keep the same order. The active flag is
  // carried over: kMinimized on an active, maximized window gives active and minimized, without
  // maximized.
  native()->setWindowState((native()->windowState() & Qt::WindowActive) | kStates[static_cast<int>(state)]);
}

void WindowShell::raise() {
  if (native()) native()->raise();
}

void WindowShell::makeTopmost() {
  QWidget* window = native();
  if (!window || !window->isWindow()) return;
  // Read before the flag is set, or a visible window would stay hidden.
  const bool visible = window->isVisible();
  window->setWindowFlag(Qt::WindowStaysOnTopHint);  // This hides the window.
  if (visible) window->show();
  window->raise();
}

void WindowShell::activate() {
  if (!isVisible() || parts_->style.role == WindowRole::kTip) return;
  // Makes the child current within its area; activateWindow then acts on the top-level window
  // around it.
  if (auto* child = qobject_cast<QMdiSubWindow*>(native())) child->mdiArea()->setActiveSubWindow(child);
  // Also when it is active still, as another one may be about to be.
  native()->activateWindow();
  takeFocus();
}

void WindowShell::takeFocus() {
  const Widget* content = parts_->content.lock().get();
  if (!native() || !content || !content->native()) return;
  // Keys reach the framework only through a widget of its own.
  const QWidget* focus = native()->window()->focusWidget();
  // Focus already inside the content is left where it is, so activating a window doesn't lose the
  // user's place.
  if (!focus || !content->native()->isAncestorOf(focus)) content->native()->setFocus();
}

bool WindowShell::isActive() const {
  if (!native() || !native()->isActiveWindow()) return false;
  const auto* child = qobject_cast<QMdiSubWindow*>(native());
  // All children of an active top-level window count as active to Qt, so the area's current one
  // decides. A top-level window is compared with activeWindow, since some styles let tool windows
  // share their owner's activation.
  return child ? child->mdiArea()->currentSubWindow() == child : QApplication::activeWindow() == native();
}

void WindowShell::setInputBlocked(bool blocked) { gui::setInputBlocked(native(), blocked); }

bool WindowShell::isInputBlocked() const { return gui::isInputBlocked(native()); }

void WindowShell::showSizeGrip() {
  if (!native() || parts_->grip) return;
  parts_->grip = new QSizeGrip(native());
  parts_->grip->resize(parts_->grip->sizeHint());
  parts_->grip->show();
  parts_->fitContent();
}

Image WindowShell::grab() const { return native() ? Image(native()->grab().toImage()) : Image(); }

void showMenuBar(const Widget& inside, const std::shared_ptr<Menu>& bar) {
  // For a widget in an MDI child this finds the main window around it, so the bar goes there.
  auto* window = inside.native() ? dynamic_cast<Frame<QMainWindow>*>(inside.native()->window()) : nullptr;
  const std::shared_ptr<Parts> parts = window ? window->parts.lock() : nullptr;
  if (!parts || !bar) return;
  if (!parts->menuBar) {
    parts->menuBar = new NativeMenuBar(parts->content);
    window->setMenuBar(parts->menuBar);
  }
  // The content is placed below the bar, so it has to be refitted when the bar reports a change.
  if (parts->menuBar->showMenus(*bar)) parts->fitContent();
}

void setApplicationIcon(const Image& icon) {
  ensureApplication();
  QApplication::setWindowIcon(QPixmap::fromImage(icon.native()));
}

}  // namespace gui

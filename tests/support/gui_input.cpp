/*
 * Plays the part of keyboard and mouse by sending Qt events to native windows. Most input is only
 * queued: the functions return at once, and the steps run in order when the event loop gets to
 * them, for example in settleEvents() or in the loop of a modal dialog. A test can therefore queue
 * input first and then open the window that is to receive it. The message box and screenshot
 * functions act immediately instead.
 */
#include "tests/support/gui_input.h"

#include <QtGui/qevent.h>

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QScreen>
#include <QWindow>

#include "platform/gui/application.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/image.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"
#include "platform/gui/window_shell.h"

namespace {

void queue(std::function<void()> step) {
  gui::ensureApplication();
  // A queued connection defers the step even on the same thread; a direct one would run it inside
  // the caller.
  QMetaObject::invokeMethod(qApp, std::move(step), Qt::QueuedConnection);
}

void queueKey(int key, Qt::KeyboardModifiers modifiers, const QString& text) {
  // A key has the time at which it was pressed, also when the program gets to it later.
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  queue([=, stamp = std::chrono::duration_cast<std::chrono::milliseconds>(now).count()] {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      QKeyEvent event(type, key, modifiers, text);
      event.setTimestamp(stamp);
      // The target is looked up for each event, since the press may close a popup or move the
      // focus. An open popup comes before the focus window, and without either the event is
      // dropped.
      const QWidget* popup = QApplication::activePopupWidget();
      QWindow* window = popup ? popup->windowHandle() : QApplication::focusWindow();
      if (window) QApplication::sendEvent(window, &event);
    }
  });
}

QString textOfKey(int key) {
  if (key == Qt::Key_Tab) return "\t";
  if (key == Qt::Key_Return) return "\r";
  if (key == Qt::Key_Escape) return "\x1b";
  if (key == Qt::Key_Backspace) return "\b";
  // Below that limit, Qt's key codes are those of the upper-case characters, so Key_A gives "a".
  // Keys such as F1 lie above it and have no text.
  return key < Qt::Key_nobreakspace ? QString(QChar(key)).toLower() : QString();
}

QMessageBox* openMessageBox() { return qobject_cast<QMessageBox*>(QApplication::activeModalWidget()); }

}  // namespace

void pressKey(const std::string& keys) {
  gui::ensureApplication();
  // Only the first combination of a sequence is pressed.
  const QKeyCombination combination = QKeySequence(QString::fromStdString(keys))[0];
  const bool hasControl = combination.keyboardModifiers().testFlag(Qt::ControlModifier);
  // With Control held, a key carries no text, except that Space carries a single null character.
  const QString withControl = combination.key() == Qt::Key_Space ? QString(QChar()) : QString();
  queueKey(combination.key(), combination.keyboardModifiers(), hasControl ? withControl : textOfKey(combination.key()));
}

void typeText(std::u16string_view text) {
  // The key code comes from the upper-case letter, while the text keeps its case. Shift is not
  // reported, even for capitals.
  for (const char16_t unit : text) queueKey(QChar(unit).toUpper().unicode(), Qt::NoModifier, QChar(unit));
}

void click(gui::Widget& widget, gui::Point point, std::chrono::milliseconds sinceLast) {
  // A clock of its own that only clicks advance: intervals of 1000 and then 100 ms give stamps of
  // 1000 and 1100, without any waiting. Press and release share one stamp.
  static quint64 time = 0;
  time += sinceLast.count();
  // One by one, since the press may run a loop of its own.
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    queue([native = QPointer(widget.native()), point, type, stamp = time] {
      // The widget may be gone, or its window not yet created, by the time the step runs.
      if (!native || !native->window()->windowHandle()) return;
      const QPoint inWindow = native->mapTo(native->window(), gui::toQt(point));
      // Tells which buttons are down after the event, hence none for a release.
      const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
      QMouseEvent event(type, inWindow, native->mapToGlobal(gui::toQt(point)), Qt::LeftButton, held, Qt::NoModifier);
      event.setTimestamp(stamp);
      QApplication::sendEvent(native->window()->windowHandle(), &event);
    });
  }
}

void moveMouse(gui::Widget& widget, gui::Point to) {
  queue([native = QPointer(widget.native()), point = gui::toQt(to)] {
    if (!native || !native->window()->windowHandle()) return;
    QMouseEvent event(QEvent::MouseMove, native->mapTo(native->window(), point), native->mapToGlobal(point),
                      Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(native->window()->windowHandle(), &event);
  });
}

void dragMouse(gui::Widget& widget, gui::Point from, gui::Point to) { dragMouse(*widget.native(), from, to); }

void dragMouse(QWidget& widget, gui::Point from, gui::Point to) {
  // Placed now, since the drag may move the widget; queued one by one, since the press may run a loop of its own.
  const auto queueMouse = [&widget](QEvent::Type type, QPoint point) {
    const QPoint inWindow = widget.mapTo(widget.window(), point);
    // The window is guarded because it may be destroyed before the step runs; the remaining events
    // are then skipped.
    queue([=, window = QPointer(widget.window()->windowHandle()), onScreen = widget.mapToGlobal(point)] {
      const Qt::MouseButton changed = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
      const Qt::MouseButtons held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
      QMouseEvent event(type, inWindow, onScreen, changed, held, Qt::NoModifier);
      if (window) QApplication::sendEvent(window, &event);
    });
  };
  queueMouse(QEvent::MouseButtonPress, gui::toQt(from));
  if (from != to) {
    // Dragging from (10, 10) to (50, 30) passes through (30, 20). When both points are equal there
    // is no move at all, just press and release.
    queueMouse(QEvent::MouseMove, (gui::toQt(from) + gui::toQt(to)) / 2);
    queueMouse(QEvent::MouseMove, gui::toQt(to));
  }
  queueMouse(QEvent::MouseButtonRelease, gui::toQt(to));
}

void clickCloseBox(gui::WindowShell& window) {
  queue([native = QPointer(window.native())] {
    if (native) native->close();
  });
}

void thenRun(std::function<void()> step) { gui::post(std::move(step)); }

std::string accessibleNameOf(const gui::Widget& widget) { return widget.native()->accessibleName().toStdString(); }

void settleEvents() {
  // Bounded, since a running timer is never done.
  constexpr int kMaxSteps = 50;
  for (int step = 0; step < kMaxSteps; ++step) {
    // Stops early as soon as no message was waiting.
    if (gui::processEvents(false).code == gui::MessageCode::kNone) return;
  }
}

std::string openMessageBoxText() { return openMessageBox() ? openMessageBox()->text().toStdString() : ""; }

void dismissMessageBox() {
  // Clicks the first button that the box lists, and does nothing when no message box is the active
  // modal widget.
  if (QMessageBox* box = openMessageBox()) box->buttons().front()->click();
}

bool saveScreenshot(const gui::WindowShell& window, const std::string& path) {
  return window.grab().native().save(QString::fromStdString(path), "PNG");
}

bool saveScreenshot(const std::string& path) {
  // Window 0 stands for the whole screen, so this also shows popups and dialogs outside a single
  // window.
  return QApplication::primaryScreen()->grabWindow(0).save(QString::fromStdString(path), "PNG");
}

bool hasActiveWindow() { return QApplication::activeWindow(); }

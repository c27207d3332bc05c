#include "platform/gui/window_activation.h"

#include <QApplication>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <chrono>
#include <memory>

#include "platform/gui/window_shell.h"

namespace gui {
namespace {

/// Input methods are asked about each key, and may take that long to answer. A key whose window has gone is lost.
constexpr std::chrono::seconds kLatestAnswer{5};

bool canTakeKeyboard(const QWindow* window) {
  return window && window->isVisible() && window->windowState() != Qt::WindowMinimized;
}

/// The window that has it, or has just been given it.
QPointer<QWindow>& keyboardWindow() {
  static QPointer<QWindow> given;
  QWindow* const focused = QGuiApplication::focusWindow();
  // To Qt, a closed dialog has it until the system has answered.
  if (!focused || focused->isVisible()) given = focused;
  return given;
}

void passKeyboard(QWindow& from, QWindow& to) {
  keyboardWindow() = &to;
  // Only to a window that the other belongs to does Qt give it at once, without asking the window manager.
  QWindow* const owner = from.transientParent();
  from.setTransientParent(&to);
  to.requestActivate();
  from.setTransientParent(owner);
}

}  // namespace

void setShownWithoutActivating(WindowShell& shell) {
  QWidget* const window = shell.native();
  window->setAttribute(Qt::WA_ShowWithoutActivating);
  QWidget* const owner = window->parentWidget() ? window->parentWidget()->window() : nullptr;
  if (!owner) return;
  // When a dialog closes, a window manager may hand its keyboard to any other window.
  QWindow* const focused = QGuiApplication::focusWindow();
  const auto follow = [window, owner,
                       last = QPointer(focused ? focused : owner->windowHandle())](QWindow* now) mutable {
    if (!now) return;
    const bool hasClosed = !last || !last->isVisible();
    last = now;
    if (hasClosed && now == window->windowHandle()) owner->activateWindow();
  };
  QObject::connect(qApp, &QGuiApplication::focusWindowChanged, window, follow);
}

void raiseOpenQuestion() {
  if (QWidget* question = QApplication::activeModalWidget()) question->raise();
}

void giveKeyboardBack(QWindow& dialog) {
  const auto closing = std::make_shared<QMetaObject::Connection>();
  // This comes before the window disappears from the screen.
  *closing = QObject::connect(
      &dialog, &QWindow::visibleChanged, &dialog, [&dialog, closing, before = keyboardWindow()](bool isVisible) {
        if (isVisible) return;
        QWindow* const next = canTakeKeyboard(before) ? before.data() : dialog.transientParent();
        QObject::disconnect(*closing);
        const bool hasKeyboard = QGuiApplication::focusWindow() == &dialog;
        if (hasKeyboard && next != &dialog && canTakeKeyboard(next)) passKeyboard(dialog, *next);
      });
}

void deleteAfterKeys(QWidget& window) {
  const QWindow* const handle = window.windowHandle();
  if (!handle || !window.parentWidget()) return window.deleteLater();
  const auto deleteOnceAnswered = [&window] { QTimer::singleShot(kLatestAnswer, &window, &QObject::deleteLater); };
  // The system may have given it the keyboard just now, and Qt not know of that yet.
  if (handle != QGuiApplication::focusWindow()) return deleteOnceAnswered();
  // The system says so after the last key.
  QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &window, deleteOnceAnswered);
}

}  // namespace gui

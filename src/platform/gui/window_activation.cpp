#include "platform/gui/window_activation.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>
#include <QWindow>

#include "platform/gui/window_shell.h"

namespace gui {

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

}  // namespace gui

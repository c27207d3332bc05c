#include "platform/gui/full_screen.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include "platform/gui/window_shell.h"

namespace gui {

void showFullScreen(WindowShell& window) {
  QWidget* native = window.native();
  if (!native) return;
  // Without a window manager nobody else would place it.
  const QRect screen = QGuiApplication::primaryScreen()->geometry();
  window.setContentSize({screen.width(), screen.height()});
  native->move(screen.topLeft());
  native->showFullScreen();
  window.raise();
  window.activate();
  window.takeFocus();
}

}  // namespace gui

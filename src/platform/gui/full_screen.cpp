#include "platform/gui/full_screen.h"

#include <QScreen>
#include <QWidget>

#include "platform/gui/window_shell.h"

namespace gui {

void coverScreen(WindowShell& window) {
  QWidget* frame = window.native();
  if (!frame) return;
  const QWidget* owner = frame->parentWidget() ? frame->parentWidget() : frame;
  // The geometry chooses the screen, and is all that counts without a window manager.
  frame->setGeometry(owner->screen()->geometry());
  frame->setWindowState(Qt::WindowFullScreen);
}

}  // namespace gui

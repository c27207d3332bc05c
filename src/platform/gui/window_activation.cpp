#include "platform/gui/window_activation.h"

#include <QApplication>
#include <QWidget>

#include "platform/gui/window_shell.h"

namespace gui {

void setShownWithoutActivating(WindowShell& shell) { shell.native()->setAttribute(Qt::WA_ShowWithoutActivating); }

void raiseOpenQuestion() {
  if (QWidget* question = QApplication::activeModalWidget()) question->raise();
}

}  // namespace gui

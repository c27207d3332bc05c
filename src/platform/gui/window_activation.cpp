#include "platform/gui/window_activation.h"

#include <QApplication>
#include <QWidget>

#include "platform/gui/window_shell.h"

namespace gui {

void setShownWithoutActivating(WindowShell& shell) { shell.native()->setAttribute(Qt::WA_ShowWithoutActivating); }

bool isQuestionOpen() { return QApplication::activeModalWidget(); }

}  // namespace gui

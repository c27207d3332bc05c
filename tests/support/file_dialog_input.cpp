#include "tests/support/file_dialog_input.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>

#include "platform/gui/application.h"

void answerFileDialog(const std::string& path) {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [path] {
    QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog) return answerFileDialog(path);
    if (path.empty()) return dialog->reject();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
    dialog->accept();
  });
}

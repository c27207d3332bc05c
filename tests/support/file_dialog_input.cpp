#include "tests/support/file_dialog_input.h"

#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>

#include "platform/gui/application.h"

void answerFileDialog(const std::string& path, std::optional<int> type) {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [path, type] {
    QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog) return answerFileDialog(path, type);
    if (path.empty()) return dialog->reject();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
    if (type) {
      auto* types = dialog->findChild<QComboBox*>("fileTypeCombo");
      types->setCurrentIndex(*type);
      Q_EMIT types->activated(*type);
    }
    dialog->accept();
  });
}

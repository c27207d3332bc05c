/*
 * Operates a file dialog from within the event loop, since the code that opens it blocks until it
 * closes. Each function only sets a timer and returns, so it has to be called before the dialog
 * opens. When the timer fires and no QFileDialog is the active modal widget, the function calls
 * itself again, and so polls every 10 ms until one appears.
 */
#include "tests/support/file_dialog_input.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

#include "platform/gui/application.h"

void answerFileDialog(const std::string& path, std::optional<int> type) {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [path, type] {
    // Held as a QDialog because accept() is protected in QFileDialog.
    QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog) return answerFileDialog(path, type);
    if (path.empty()) return dialog->reject();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
    if (type) {
      auto* types = dialog->findChild<QComboBox*>("fileTypeCombo");
      types->setCurrentIndex(*type);
      // Setting the index in code does not emit activated, which Qt keeps for choices by the user,
      // so it is sent by hand.
      Q_EMIT types->activated(*type);
    }
    dialog->accept();
  });
}

void chooseFolderInFileDialog(const std::string& path) {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [path] {
    auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog) return chooseFolderInFileDialog(path);
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
    auto* box = dialog->findChild<QDialogButtonBox*>();
    for (QAbstractButton* button : box->buttons()) {
      // The button is found by its role, not its label, and only the first with that role is
      // clicked.
      if (box->buttonRole(button) == QDialogButtonBox::ActionRole) return button->click();
    }
  });
}

void confirmFileDialog() {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [] {
    QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    dialog ? dialog->accept() : confirmFileDialog();
  });
}

// The name is written when the dialog is answered, long after this returns, so the string has to
// live until then.
void declineFileDialog(std::string* proposed) {
  gui::ensureApplication();
  QTimer::singleShot(std::chrono::milliseconds(10), qApp, [proposed] {
    QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog) return declineFileDialog(proposed);
    *proposed = dialog->findChild<QLineEdit*>("fileNameEdit")->text().toStdString();
    dialog->reject();
  });
}

/*
 * Shows a modal box and translates the pressed button into a BoxAnswer. When nobody could answer,
 * it writes the text to the standard error stream and returns the declining answer at once, so
 * that the program doesn't wait forever.
 */
#include "platform/gui/message_box.h"

#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <cstdio>

#include "platform/gui/application.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/typing_guard.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

struct ButtonSet {
  QMessageBox::StandardButtons buttons;
  // The answer when no button was pressed: without a user, or when the box was destroyed while
  // open.
  BoxAnswer declining;
};

ButtonSet buttonSetOf(BoxButtons buttons) {
  switch (buttons) {
    case BoxButtons::kOkCancel:
      return {QMessageBox::Ok | QMessageBox::Cancel, BoxAnswer::kCancel};
    case BoxButtons::kAbortRetryIgnore:
      return {QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore, BoxAnswer::kAbort};
    case BoxButtons::kYesNoCancel:
      return {QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, BoxAnswer::kCancel};
    case BoxButtons::kYesNo:
      return {QMessageBox::Yes | QMessageBox::No, BoxAnswer::kNo};
    case BoxButtons::kRetryCancel:
      return {QMessageBox::Retry | QMessageBox::Cancel, BoxAnswer::kCancel};
    default:
      return {QMessageBox::Ok, BoxAnswer::kOk};
  }
}

QMessageBox::Icon iconOf(BoxIcon icon) {
  // Indexed by the value of BoxIcon, so both must keep the same order.
  constexpr QMessageBox::Icon kIcons[] = {QMessageBox::NoIcon, QMessageBox::Critical, QMessageBox::Question,
                                          QMessageBox::Warning, QMessageBox::Information};
  return kIcons[static_cast<int>(icon)];
}

BoxAnswer answerOf(int button, BoxAnswer otherwise) {
  constexpr std::pair<int, BoxAnswer> kAnswers[] = {
      {QMessageBox::Ok, BoxAnswer::kOk},         {QMessageBox::Cancel, BoxAnswer::kCancel},
      {QMessageBox::Abort, BoxAnswer::kAbort},   {QMessageBox::Retry, BoxAnswer::kRetry},
      {QMessageBox::Ignore, BoxAnswer::kIgnore}, {QMessageBox::Yes, BoxAnswer::kYes},
      {QMessageBox::No, BoxAnswer::kNo}};
  for (const auto& [candidate, answer] : kAnswers) {
    if (candidate == button) return answer;
  }
  // Reached when exec() ends without one of these buttons, as when the owner takes the box with
  // it.
  return otherwise;
}

}  // namespace

BoxAnswer showMessageBox(const MessageBox& box) {
  const ButtonSet set = buttonSetOf(box.buttons);
  // Pairs go first. The other way round, "\r\n" would become two line breaks.
  const QString text = toQt(box.text).replace("\r\n", "\n").replace('\r', '\n');
  if (hasDisplay()) ensureApplication();  // Only now is it known whether the display can be reached.
  if (!isInteractive() || isUnattended()) {
    std::fprintf(stderr, "%s: %s\n", qUtf8Printable(toQt(box.title)), qUtf8Printable(text));
    return set.declining;
  }
  // Without a usable owner the box belongs to the active window, if there is one.
  QWidget* owner = box.owner && box.owner->native() ? box.owner->native()->window() : QApplication::activeWindow();
  // The owner may be closed while the box is open, and then takes the box with it.
  const QPointer<QMessageBox> native = new QMessageBox(iconOf(box.icon), toQt(box.title), text, set.buttons, owner);
  native->setTextFormat(Qt::PlainText);
  const TypingGuard guard(native);
  const int button = native->exec();
  // Null, and thus harmless, if the owner has already deleted the box.
  delete native;
  const BoxAnswer answer = answerOf(button, set.declining);
  // Depends on the answer, not on the button, so a box that vanished counts as cancelled if its
  // set declines with kCancel. kNo and kAbort leave waiting keys alone.
  if (answer == BoxAnswer::kCancel) dropWaitingKeys();
  return answer;
}

// Closes whichever modal widget is on top, not just a message box. The result tells whether there
// was one, not whether it agreed to close.
bool dismissBox() {
  QWidget* box = QApplication::activeModalWidget();
  if (box) box->close();
  return box;
}

}  // namespace gui

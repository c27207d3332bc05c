// Qt's dialogs for a printer replace a paper of no standard size by the first one in their list, and accept one without
// any size. This keeps the paper that the printer had.
#pragma once

#include <QObject>
#include <QPageLayout>

class QPrinter;

namespace gui {

/// Lives while one dialog does.
class PaperKeeper final : public QObject {
 public:
  explicit PaperKeeper(QPrinter& printer);

  /// Call it when the user has accepted the dialog.
  void settle();

 private:
  bool eventFilter(QObject* object, QEvent* event) override;
  bool choosePaper(const QWidget& page);

  QPrinter& printer_;
  const QPageLayout layout_;
  /// The dialog has not been told of the paper.
  bool isPending_;
};

}  // namespace gui

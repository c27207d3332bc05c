#include "platform/gui/help_tip.h"

#include <QHelpEvent>
#include <QTextDocument>
#include <QToolTip>

#include "platform/gui/qt_conversions.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

class HelpTipFilter final : public QObject {
 public:
  HelpTipFilter(QWidget* widget, std::function<std::u16string(Point)> textAt)
      : QObject(widget), textAt_(std::move(textAt)) {
    widget->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::ToolTip) return false;
    const auto& help = static_cast<const QHelpEvent&>(*event);
    const QString text = toQt(textAt_(fromQt(help.pos()))).replace("\r\n", "\n").replace('\r', '\n');
    // As rich text it is wrapped, and a file name is not taken for markup.
    const QString shown = text.isEmpty() ? text : Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal);
    QToolTip::showText(help.globalPos(), shown, static_cast<QWidget*>(watched));
    return true;
  }

  std::function<std::u16string(Point)> textAt_;
};

}  // namespace

void setHelpTipSource(Widget& widget, std::function<std::u16string(Point)> textAt) {
  if (widget.native()) new HelpTipFilter(widget.native(), std::move(textAt));
}

}  // namespace gui

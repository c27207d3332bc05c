#include "platform/gui/help_tip.h"

#include <QApplication>
#include <QHelpEvent>
#include <QTextDocument>
#include <QToolTip>

#include "platform/gui/application.h"
#include "platform/gui/qt_text.h"
#include "platform/gui/widget.h"

namespace gui {
namespace {

/// As rich text it is wrapped, and a file name is not taken for markup.
QString tipText(std::u16string_view text) {
  return text.empty() ? QString() : Qt::convertFromPlainText(toQtText(text), Qt::WhiteSpaceNormal);
}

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
    QToolTip::showText(help.globalPos(), tipText(textAt_(fromQt(help.pos()))), static_cast<QWidget*>(watched));
    return true;
  }

  std::function<std::u16string(Point)> textAt_;
};

}  // namespace

void setHelpTipSource(Widget& widget, std::function<std::u16string(Point)> textAt) {
  if (widget.native()) new HelpTipFilter(widget.native(), std::move(textAt));
}

void showHelpTip(Widget& owner, Point where, std::u16string_view text) {
  // The delay may run out after a click has opened the pane's menu.
  if (!owner.native() || QApplication::activePopupWidget()) return;
  QToolTip::showText(toQt(where), tipText(text), owner.native());
}

void hideHelpTip() {
  if (isHelpTipShown()) QToolTip::hideText();
}

bool isHelpTipShown() { return isApplicationStarted() && QToolTip::isVisible(); }

std::chrono::milliseconds helpTipDelay() {
  ensureApplication();
  return std::chrono::milliseconds(QApplication::doubleClickInterval());
}

}  // namespace gui

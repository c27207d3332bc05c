/*
 * Puts a tab bar above a frame and keeps its own record of the current tab. What the user picks
 * arrives through Qt's signals in one handler, which updates current_ and sends the notification;
 * insert, remove and setCurrent block those signals and adjust current_ themselves. So current_
 * can be kNone while Qt shows a tab as current. Changes of tab size or padding take effect through
 * layOut.
 */
#include "platform/gui/tab_widget.h"

#include <QStyleOption>
#include <QStylePainter>
#include <QTabBar>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {

class TabWidget::Row final : public QTabBar {
 public:
  explicit Row(QWidget* parent) : QTabBar(parent) {
    setExpanding(false);
    setDrawBase(false);
    setFocusPolicy(Qt::ClickFocus);
  }

  void layOut() {
    resize(parentWidget()->width(), tabSize.height);
    setElideMode(elideMode());  // The only way to make Qt measure the tabs again.
    parentWidget()->update();
  }

  // A tab is as wide as its title plus margins unless a fixed width is set. With padding 6 and a
  // style margin of 24, the margins are the larger of 12 and 26.
  QSize tabSizeHint(int index) const override {
    // The style cuts a title that reaches into its margins.
    const int margins = std::max(2 * padding, style()->pixelMetric(QStyle::PM_TabBarTabHSpace) + 2);
    const int fitted = fontMetrics().size(Qt::TextShowMnemonic, tabText(index)).width() + margins;
    return {tabSize.width > 0 ? tabSize.width : fitted, tabSize.height};
  }
  QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index); }

  Size tabSize{0, 24};
  int32_t padding = 6;
};

class TabWidget::Frame final : public QWidget {
 public:
  static std::unique_ptr<QWidget> make() {
    ensureApplication();
    return std::make_unique<Frame>();
  }

  // Qt deletes the row along with the frame, its parent.
  Row* const row = new Row(this);

 private:
  void resizeEvent(QResizeEvent*) override { row->layOut(); }

  void paintEvent(QPaintEvent*) override {
    constexpr int kOverlap = 2;
    QStyleOptionTabWidgetFrame option;
    option.initFrom(this);
    option.rect.setTop(row->height() - kOverlap);
    // Panes erase with the window's colour, so the inside must not be tinted.
    QStylePainter painter(this);
    // Of the frame's rectangle this leaves a rim to paint on: one pixel at the left and top, two
    // at the right, three at the bottom.
    painter.setClipRegion(QRegion(rect()) - option.rect.adjusted(1, 1, -2, -3));
    painter.drawPrimitive(QStyle::PE_FrameTabWidget, option);
  }
};

TabWidget::TabWidget() : Widget(Frame::make(), nullptr) {
  native()->setFocusProxy(row());
  watchPart(row());
  row()->layOut();
  // Ignores a pick of the tab that current_ already holds, so both signals may report the same one
  // without a second notification.
  const auto pick = [this, alive = weak()](int index) {
    if (alive.expired() || index < 0 || std::exchange(current_, index) == index) return;
    send(
        {.code = MessageCode::kNotify, .source = this, .item = index, .notification = Notification::kSelectionChanged});
  };
  QObject::connect(row(), &QTabBar::currentChanged, pick);
  // Qt always shows some tab as current, even while none is.
  QObject::connect(row(), &QTabBar::tabBarClicked, [pick, row = row()](int index) {
    // After the first insert Qt shows tab 0 while current_ is kNone; clicking it changes nothing
    // for Qt, so this path reports it. Other tabs come through currentChanged.
    if (index == row->currentIndex()) pick(index);
  });
}

TabWidget::Row* TabWidget::row() const { return native() ? static_cast<Frame*>(native())->row : nullptr; }

void TabWidget::insert(int32_t index, std::u16string_view title) {
  if (!row()) return;
  const QSignalBlocker quiet(row());
  row()->insertTab(index, toQt(title));
  if (index <= current_) ++current_;
}

void TabWidget::remove(int32_t index) {
  if (!row() || index < 0 || index >= row()->count()) return;
  const QSignalBlocker quiet(row());
  row()->removeTab(index);
  // With tab 3 current, removing 1 gives 2 and removing 3 gives kNone, although Qt then shows a
  // neighbour.
  if (index <= current_) current_ = index == current_ ? kNone : current_ - 1;
}

std::u16string TabWidget::titleAt(int32_t index) const {
  return row() ? row()->tabText(index).toStdU16String() : std::u16string();
}

void TabWidget::setTitleAt(int32_t index, std::u16string_view title) {
  if (row()) row()->setTabText(index, toQt(title));
}

void TabWidget::setCurrent(int32_t index) {
  if (!row()) return;
  const QSignalBlocker quiet(row());
  row()->setCurrentIndex(index);
  row()->layOut();
  // Qt ignores an index out of range and goes on showing its tab, while current_ becomes kNone.
  current_ = index >= 0 && index < row()->count() ? index : kNone;
}

Rect TabWidget::tabRect(int32_t index) const { return row() ? fromQt(row()->tabRect(index)) : Rect{}; }
int32_t TabWidget::rowHeight() const { return row() ? row()->tabSize.height : 0; }

int32_t TabWidget::rowWidth() const {
  int32_t width = 0;
  for (int index = 0; row() && index < row()->count(); ++index) width += row()->tabSizeHint(index).width();
  return width;
}

void TabWidget::setTabSize(Size size) {
  if (!row()) return;
  // A height of 0 or less keeps the former one.
  row()->tabSize = {size.width, size.height > 0 ? size.height : rowHeight()};
  row()->layOut();
}

void TabWidget::setPadding(int32_t padding) {
  if (!row()) return;
  row()->padding = padding;
  row()->layOut();
}

}  // namespace gui

/*
 * Shows a content that is larger than the area it gets by moving it behind that area, with bars
 * below and beside it. areaFor() works out the size of the area, and place() then sets the
 * content's size and the ranges of the bars. From then on each change of a bar's value leads to
 * moveContent(). A bar is made when it is first needed and later only hidden.
 */
#include "platform/gui/content_scroller.h"

#include <QApplication>
#include <QScreen>
#include <QStyle>

#include "platform/gui/qt_conversions.h"
#include "platform/gui/screen.h"

namespace gui {
namespace {

constexpr int kStep = 20;
constexpr int kStepsOfWheel = 3;
/// Between a control that has got the keyboard and the edge.
constexpr int kMargin = 12;

/// The smallest change of a bar that brings a part of the content into sight; its start, if it is longer than that.
void reveal(QScrollBar* bar, int start, int length) {
  if (!bar || bar->maximum() == 0) return;
  // The lowest value that shows the end with its margin. With a page of 100, a start of 150 and a
  // length of 20 it is 82, so a bar at 0 moves to 82. For a length of 200 it would be 262, but the
  // start limits the move to 138.
  const int end = start + length + kMargin - bar->pageStep();
  bar->setValue(std::min(std::max(bar->value(), end), start - kMargin));
}

}  // namespace

ContentScroller::~ContentScroller() {
  // The frame may have deleted its children already. The pointers are null then, and deleting null
  // does nothing.
  for (const QPointer<QScrollBar>& bar : bars_) delete bar;
}

QSize ContentScroller::room() const { return toQt(contentRoomOn(fromQt(frame_.screen()->availableSize()))); }

int ContentScroller::thickness() const { return frame_.style()->pixelMetric(QStyle::PM_ScrollBarExtent); }

QSize ContentScroller::areaFor(QSize size, QSize needed) const {
  const QSize room = this->room();
  const bool tooHigh = needed.height() > room.height();
  // The upright bar takes some of the width and can make a second bar necessary. In a room of 1000
  // x 700 with bars of 16, a content of 990 x 900 needs 1006 across, so the area becomes the whole
  // room.
  const bool tooWide = needed.width() + (tooHigh ? thickness() : 0) > room.width();
  if (tooHigh) size = {size.width() + thickness(), room.height()};
  if (tooWide) size = {room.width(), std::min(size.height() + thickness(), room.height())};
  return size;
}

void ContentScroller::place(QWidget& content, const QRect& area, QSize needed) {
  // On a screen that has the room, a content that does not fit has been squeezed on purpose.
  if (areaFor(needed, needed) == needed) needed = {};
  // Each bar takes room from the other direction, so the width is tested again once the height is
  // known. In an area of 1000 x 700 with bars of 16, 990 x 900 fits across at first, is too high,
  // and then exceeds the remaining 984. No third round is needed, as the width can only change its
  // answer when the upright bar is there already.
  const bool tooWide = needed.width() > area.width();
  const bool tooHigh = needed.height() > area.height() - (tooWide ? thickness() : 0);
  const bool isTooWide = needed.width() > area.width() - (tooHigh ? thickness() : 0);
  const QSize shown = area.size() - QSize(tooHigh ? thickness() : 0, isTooWide ? thickness() : 0);
  // Set before the bars, because a new range can change a bar's value and so call moveContent() at
  // once.
  content_ = &content;
  area_ = {area.topLeft(), shown};
  const QSize size = shown.expandedTo(needed);
  const QRect below(area_.left(), area_.bottom() + 1, shown.width(), thickness());
  const QRect beside(area_.right() + 1, area_.top(), thickness(), shown.height());
  // Two separate statements, so that the second bar is updated even if the first has changed.
  const bool across = showBar(kHorizontal, below, size.width() - shown.width());
  const bool down = showBar(kVertical, beside, size.height() - shown.height());
  content.resize(size);
  moveContent();
  // With unchanged ranges the user's scroll position stays as it is.
  if (across || down) revealFocus();
}

QScrollBar& ContentScroller::bar(Direction direction) {
  QPointer<QScrollBar>& bar = bars_[direction];
  if (!bar) {
    bar = new QScrollBar(direction == kVertical ? Qt::Vertical : Qt::Horizontal, &frame_);
    bar->setSingleStep(kStep);
    // The bar is also the context of the connections, so they end when it is deleted.
    QObject::connect(bar, &QScrollBar::valueChanged, bar, [this] { moveContent(); });
    // Not under the mouse, which would miss what it is pressing.
    QObject::connect(qApp, &QApplication::focusChanged, bar, [this] {
      if (QApplication::mouseButtons() == Qt::NoButton) revealFocus();
    });
  }
  return *bar;
}

bool ContentScroller::showBar(Direction direction, const QRect& place, int hidden) {
  // An existing bar goes on even with nothing hidden: its range of 0 to 0 brings the value, and
  // with it the content, back to the start.
  if (hidden == 0 && !bars_[direction]) return false;
  QScrollBar& bar = this->bar(direction);
  const bool changes = bar.maximum() != hidden;
  bar.setGeometry(place);
  bar.setPageStep(direction == kVertical ? place.height() : place.width());
  bar.setRange(0, hidden);
  bar.setVisible(hidden > 0);
  bar.raise();
  return changes;
}

void ContentScroller::moveContent() const {
  const auto offset = [](const QScrollBar* bar) { return bar ? bar->value() : 0; };
  if (content_) content_->move(area_.topLeft() - QPoint(offset(bars_[kHorizontal]), offset(bars_[kVertical])));
}

void ContentScroller::revealFocus() const {
  const QWidget* focus = QApplication::focusWidget();
  // mapTo() needs an ancestor of the widget, and focus elsewhere is no reason to scroll.
  if (!content_ || !focus || !content_->isAncestorOf(focus)) return;
  const QRect place(focus->mapTo(content_, QPoint()), focus->size());
  reveal(bars_[kHorizontal], place.left(), place.width());
  reveal(bars_[kVertical], place.top(), place.height());
}

void ContentScroller::scroll(bool down) const {
  // One call moves by 60 pixels, and the bar itself stops at its ends.
  if (canScroll()) bars_[kVertical]->setValue(bars_[kVertical]->value() + (down ? 1 : -1) * kStepsOfWheel * kStep);
}

}  // namespace gui

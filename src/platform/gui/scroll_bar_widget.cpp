/*
 * Turns Qt's scroll bar signals into messages to the parent, which answers by calling setValue.
 * value_ holds what the program set last, and report shows it again after each message, so a move
 * that the parent ignores is undone.
 */
#include "platform/gui/scroll_bar_widget.h"

#include <QScrollBar>

#include "platform/gui/application.h"
#include "platform/gui/qt_slider.h"

namespace gui {
namespace {

std::unique_ptr<QWidget> makeBar(Orientation orientation) {
  ensureApplication();
  auto bar = std::make_unique<QScrollBar>(orientation == Orientation::kVertical ? Qt::Vertical : Qt::Horizontal);
  // Without tracking, a drag moves only the slider's position and comes through sliderMoved, not
  // as an action.
  bar->setTracking(false);
  bar->setContextMenuPolicy(Qt::NoContextMenu);
  bar->setRange(0, 0);
  return bar;
}

}  // namespace

ScrollBarWidget::ScrollBarWidget(Widget* parent, Orientation orientation) : Widget(makeBar(orientation), parent) {
  const auto reportIfAlive = [this, alive = weak()](ScrollCode code) {
    if (!alive.expired()) report(code);
  };
  QObject::connect(bar(), &QScrollBar::actionTriggered,
                   [=](int action) { reportIfAlive(scrollCodeOf(action, /*dragging=*/false)); });
  QObject::connect(bar(), &QScrollBar::sliderMoved, [=] { reportIfAlive(ScrollCode::kThumbTrack); });
  QObject::connect(bar(), &QScrollBar::sliderReleased, [=] { reportIfAlive(ScrollCode::kThumbPosition); });
}

QScrollBar* ScrollBarWidget::bar() const { return static_cast<QScrollBar*>(native()); }

void ScrollBarWidget::report(ScrollCode code) {
  const auto alive = weak();
  const bool isVertical = bar()->orientation() == Qt::Vertical;
  notifyParent({.code = isVertical ? MessageCode::kVerticalScroll : MessageCode::kHorizontalScroll,
                .value = thumbPosition(),
                .scroll = code});
  // The parent may have destroyed this widget while handling the message.
  if (!alive.expired()) setValue(value_);
}

void ScrollBarWidget::setRange(int32_t minimum, int32_t maximum, int32_t page) {
  if (!bar()) return;
  // For 0 to 99 with a page of 10, the last position is 90. A page larger than the range leaves
  // only the minimum.
  const int64_t last = int64_t{maximum} - std::max(page - 1, 0);
  bar()->setPageStep(std::max(page, 1));
  bar()->setRange(minimum, static_cast<int>(std::max<int64_t>(last, minimum)));
  // Qt cuts its own value to the range, but value_ keeps 90 through a maximum of 50 and shows
  // again when there is room.
  setValue(value_);
}

void ScrollBarWidget::setValue(int32_t value) {
  value_ = value;
  // A thumb that the user holds stays under the mouse.
  if (bar() && !bar()->isSliderDown()) bar()->setValue(value);
}

int32_t ScrollBarWidget::thumbPosition() const { return bar() ? bar()->sliderPosition() : value_; }

}  // namespace gui

#include "framework/controls/progress_indicator.h"

#include "platform/gui/range_widgets.h"

ZT_ProgressIndicator::ZT_ProgressIndicator(ZT_View* superview, const ZT_S_PaneInfo& info) : ZT_Pane(superview, info) {
  AdoptWindow(std::make_unique<gui::ProgressWidget>());
  MoveTo(0);
}

void ZT_ProgressIndicator::SetRange(int16_t minimum, int16_t maximum) {
  minimum_ = minimum;
  maximum_ = maximum;
  MoveTo(position_);
}

void ZT_ProgressIndicator::Step() { MoveTo(position_ + step_ > maximum_ ? minimum_ : position_ + step_); }

void ZT_ProgressIndicator::MoveTo(int32_t position) {
  position_ = static_cast<int16_t>(std::max<int32_t>(std::min<int32_t>(position, maximum_), minimum_));
  static_cast<gui::ProgressWidget*>(GetPlatformWindow())->show(minimum_, maximum_, position_);
}

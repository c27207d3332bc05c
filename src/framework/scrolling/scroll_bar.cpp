/*
 * Joins a platform scroll bar widget to the control framework. Range and page size are kept here
 * and passed to the widget together whenever one changes. When the user scrolls, FollowUser asks
 * ZT_ScrollTarget for the wanted value, limits it, stores it in both the widget and the control,
 * and then tells the listeners.
 */
#include "framework/scrolling/scroll_bar.h"

#include "framework/panes/view.h"
#include "platform/gui/scroll_bar_widget.h"

// Works in 64 bits and does not limit the result, so a step from a value near the 32-bit ends
// cannot overflow. FollowUser does the limiting.
int64_t ZT_ScrollTarget(gui::ScrollCode code, int32_t thumb, int32_t value, int32_t unit, int32_t page,
                        bool liveTracking) {
  // A page that is no larger than a unit must still move on, and in the right direction.
  const int64_t pageStep = std::max(int64_t{page} - unit, page > unit ? 1 : int64_t{unit});
  switch (code) {
    case gui::ScrollCode::kLineUp:
      return int64_t{value} - unit;
    case gui::ScrollCode::kLineDown:
      return int64_t{value} + unit;
    case gui::ScrollCode::kPageUp:
      return value - pageStep;
    case gui::ScrollCode::kPageDown:
      return value + pageStep;
    case gui::ScrollCode::kThumbPosition:
      return thumb;
    case gui::ScrollCode::kThumbTrack:
      // Without live tracking the value waits for kThumbPosition.
      return liveTracking ? thumb : value;
    case gui::ScrollCode::kEnd:
      break;
  }
  return value;
}

ZT_ScrollBar::ZT_ScrollBar(ZT_View* superview, const ZT_S_PaneInfo& info, gui::Orientation orientation,
                           bool liveTracking)
    : ZT_PlatformControl(superview, info), liveTracking_(liveTracking) {
  // A bar taller than wide is vertical whatever the caller asked for; the argument counts only for
  // the others.
  AdoptWindow(
      std::make_unique<gui::ScrollBarWidget>(nullptr, Width() < Height() ? gui::Orientation::kVertical : orientation));
  enableState_ = kTriState_Latent;
}

gui::ScrollBarWidget& ZT_ScrollBar::Bar() const { return static_cast<gui::ScrollBarWidget&>(*GetPlatformWindow()); }

int32_t ZT_ScrollBar::GetTrackPosition() const { return Bar().thumbPosition(); }

int16_t ZT_ScrollBar::AsShort(int32_t value) const {
  // A plain cast holds only while the whole range fits in 16 bits.
  return minimum_ < INT16_MIN || maximum_ > INT16_MAX ? CalcLongToShortValue(value) : static_cast<int16_t>(value);
}

void ZT_ScrollBar::ShowRange() { Bar().setRange(minimum_, maximum_, pageSize_); }

void ZT_ScrollBar::SetControlPageSize(int32_t size) {
  pageSize_ = size;
  ShowRange();
}

void ZT_ScrollBar::SetLongControlMin(int32_t minimum) {
  minimum_ = minimum;
  ShowRange();
}

void ZT_ScrollBar::SetLongControlMax(int32_t maximum) {
  maximum_ = maximum;
  ShowRange();
}

void ZT_ScrollBar::SetLongControlValue(int32_t value, bool broadcast) {
  // The widget comes first, so its thumb is already in place when the base class gets the
  // broadcast flag.
  Bar().setValue(value);
  ZT_Control::SetLongControlValue(value, broadcast);
}

void ZT_ScrollBar::Enable() {
  if (std::exchange(enableState_, kTriState_On) != kTriState_On) EnableSelf();
}

ZT_Size ZT_ScrollBar::GetBestSize() {
  return Width() > Height() ? ZT_Size(Width(), kThickness) : ZT_Size(kThickness, Height());
}

gui::Result ZT_ScrollBar::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case gui::MessageCode::kMouseMove:
    case gui::MessageCode::kLeftButtonDown:
    case gui::MessageCode::kLeftButtonUp:
    case gui::MessageCode::kLeftDoubleClick:
      // These go straight to the widget's own handling, past ZT_Control.
      return gui::Widget::passOn(message);
    default:
      return ZT_Control::HandleWinProcMessage(message);
  }
}

gui::Result ZT_ScrollBar::FollowUser(const gui::Message& message, bool broadcastAlways) {
  const int64_t wanted = ZT_ScrollTarget(message.scroll, message.value, value_, scrollUnit_, pageSize_, liveTracking_);
  // The value goes no further than the thumb can.
  const int64_t last = std::max<int64_t>(int64_t{maximum_} - std::max(pageSize_ - 1, 0), minimum_);
  // Compared before limiting, so a step against the end still counts as a move and is broadcast.
  const bool moves = wanted != value_;
  // A listener may destroy the bar during the first broadcast. The weak handle is a local, so it
  // can be tested before any member is used again.
  const auto window = Bar().weak();
  if (moves) SetLongControlValue(static_cast<int32_t>(std::clamp<int64_t>(wanted, minimum_, last)), true);
  if (!window.expired() && (moves || broadcastAlways)) Broadcast(kMessageType_ScrollBar, GetMessage());
  return kNoAnswer;
}

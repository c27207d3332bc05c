/*
 * Lays out up to two scroll bars beside one scrolling view and keeps them at the view's image
 * size, frame and position. The position changes in two ways: a bar's broadcast reaches
 * ListenForMessage, which scrolls to an absolute place, while window scroll messages go through
 * ScrollStep, which yields a distance that ends on a whole scroll unit. In the other direction,
 * SubImageChanged and SynchScrollBars copy the view's state to the bars. The pointers to the two
 * bars and the view may each be null, so they are tested before use.
 */
#include "framework/scrolling/scroller.h"

#include <ranges>

#include "framework/graphics/canvas.h"
#include "framework/panes/adorner.h"
#include "framework/scrolling/scroll_bar.h"
#include "platform/gui/system_colors.h"

namespace {

constexpr int16_t kSmallThickness = 11;

int16_t barThickness(bool smallBars) { return smallBars ? kSmallThickness : ZT_ScrollBar::kThickness; }

// The maximum is the whole image size, not the last position: an image of 1,000,000 in a frame of
// 184 gives a maximum of 1,000,000 and a page of 184. An image that fits gives a maximum of 0 and
// a disabled bar.
void synchBar(ZT_ScrollBar* bar, int32_t image, int32_t frame, int32_t position) {
  if (!bar) return;
  bar->SetLongControlMax(image > frame ? image : 0);
  bar->SetControlPageSize(frame);
  bar->SetLongControlValue(position, true);
  if (image > frame) {
    bar->Enable();
  } else {
    bar->Disable();
  }
}

}  // namespace

ZT_Scroller::ZT_Scroller(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t hLeftIndent, int16_t hRightIndent,
                         int16_t vTopIndent, int16_t vBottomIndent, bool hasHorizontal, bool hasVertical, bool framed,
                         bool liveTracking, bool smallBars)
    : ZT_View(superview, info),
      indents_(hLeftIndent, vTopIndent, hRightIndent, vBottomIndent),
      thickness_(barThickness(smallBars)),
      liveTracking_(liveTracking) {
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kWindow));
  // Until the first move or resize, the bars leave the frame's first pixel free.
  if (hasHorizontal) {
    // The frame depends on the flag and not on verticalBar_, which is still null at this point.
    horizontalBar_ = MakeBar(gui::Orientation::kHorizontal, HorizontalBarFrame(hasVertical) + ZT_Rect(1, 0, 0, 0),
                             {.left = true, .right = true, .bottom = true});
  }
  if (hasVertical) {
    verticalBar_ = MakeBar(gui::Orientation::kVertical, VerticalBarFrame(hasHorizontal) + ZT_Rect(0, 1, 0, 0),
                           {.top = true, .right = true, .bottom = true});
  }
  if (framed) AddPostDrawAdorner(new ZT_Adorner_Border);
}

ZT_ScrollBar* ZT_Scroller::MakeBar(gui::Orientation orientation, const ZT_Rect& frame, const ZT_S_BoolRect& bindings) {
  ZT_S_PaneInfo info(frame.GetLeftTop(), frame.GetSize());
  info.bindings = bindings;
  auto* bar = new ZT_ScrollBar(this, info, orientation, false);
  bar->Disable();
  // This link brings the bar's broadcasts to ListenForMessage.
  bar->AddListener(this);
  return bar;
}

// With both bars, each reaches one pixel into the other: at 300 by 200 with 16-pixel bars and no
// indents, this one ends at 285 while the vertical one starts at 284.
ZT_Rect ZT_Scroller::HorizontalBarFrame(bool hasVertical) const {
  return {indents_.left(), Height() - thickness_, Width() - indents_.right() - (hasVertical ? thickness_ - 1 : 0),
          Height()};
}

ZT_Rect ZT_Scroller::VerticalBarFrame(bool hasHorizontal) const {
  return {Width() - thickness_, indents_.top(), Width(),
          Height() - indents_.bottom() - (hasHorizontal ? thickness_ - 1 : 0)};
}

// The reverse of ContentWidth: a content of 284 and a vertical bar of 16 need 300. A horizontal
// bar takes no width, so its flag is ignored.
int16_t ZT_Scroller::GetNeededTotalWidth(int16_t contentWidth, bool, bool hasVertical, bool smallBars) {
  return contentWidth + (hasVertical ? barThickness(smallBars) : 0);
}

int16_t ZT_Scroller::GetNeededTotalHeight(int16_t contentHeight, bool hasHorizontal, bool, bool smallBars) {
  return contentHeight + (hasHorizontal ? barThickness(smallBars) : 0);
}

// The pointer is set before SubImageChanged is called, because that ignores every view but the
// current one. Null only lets go of the view and leaves the bars as they are.
void ZT_Scroller::SetScrollingView(ZT_View* view) {
  scrollingView_ = view;
  if (!view) return;
  SetBarUnits(view->GetScrollUnit());
  SubImageChanged(view);
}

void ZT_Scroller::OnFinishStreamIn() {
  // Searched from the end, since the constructor has already added the bars and the view to scroll
  // comes after them.
  for (ZT_Pane* pane : GetSubPaneList() | std::views::reverse) {
    if (auto* view = dynamic_cast<ZT_View*>(pane)) return SetScrollingView(view);
  }
}

// Keeps the three pointers from outliving their panes, so that the null tests elsewhere skip a
// view or bar that is gone.
void ZT_Scroller::OnSubPaneRemoved(ZT_Pane* pane) {
  if (pane == scrollingView_) scrollingView_ = nullptr;
  if (pane == horizontalBar_) horizontalBar_ = nullptr;
  if (pane == verticalBar_) verticalBar_ = nullptr;
}

void ZT_Scroller::SetScrollUnit(const ZT_Size& unit) {
  ZT_View::SetScrollUnit(unit);
  SetBarUnits(unit);
}

void ZT_Scroller::SetBarUnits(const ZT_Size& unit) {
  if (horizontalBar_) horizontalBar_->SetScrollUnit(unit.Width());
  if (verticalBar_) verticalBar_->SetScrollUnit(unit.Height());
}

void ZT_Scroller::SubImageChanged(ZT_View* view) {
  if (!view || view != scrollingView_) return;
  // Comes before the bars are set, so that they show the position as it is after this call.
  view->HandleScrollOverhang(false);
  SynchScrollBars();
}

void ZT_Scroller::SynchScrollBars() {
  if (!scrollingView_) return;
  const ZT_View& view = *scrollingView_;
  synchBar(horizontalBar_, view.GetImageWidthLarge(), view.Width(), view.GetScrolledAmtLong().h());
  synchBar(verticalBar_, view.GetImageHeightLarge(), view.Height(), view.GetScrolledAmtLong().v());
}

void ZT_Scroller::SynchScrollBarsToFrame() {
  if (horizontalBar_) horizontalBar_->SetPortBoundsRect(HorizontalBarFrame(verticalBar_), false);
  if (verticalBar_) verticalBar_->SetPortBoundsRect(VerticalBarFrame(horizontalBar_), false);
}

void ZT_Scroller::OnSetSize(const ZT_Size& size) {
  ClearLastPrepareDrawPane();
  // Has to be worked out before the base class takes over the new size, or the difference would be
  // lost.
  const ZT_Size change = size - size_;
  ZT_Pane::OnSetSize(size);
  ForEachSubPane([&](ZT_Pane& pane) {
    // These three get their frames from the steps below, bars first and then the view, so they are
    // not told of the change here.
    const bool isOwn = &pane == scrollingView_ || &pane == horizontalBar_ || &pane == verticalBar_;
    if (!isOwn) pane.OnSuperviewSizeChange(change.Width(), change.Height());
  });
  SynchScrollBarsToFrame();
  if (!scrollingView_) return;
  scrollingView_->OnSetSize({ContentWidth(), ContentHeight()});
  SubImageChanged(scrollingView_);
  scrollingView_->DoRefresh();
}

void ZT_Scroller::OnSetLocation(const ZT_Point& location, bool refresh) {
  ZT_View::OnSetLocation(location, refresh);
  SynchScrollBarsToFrame();
  SubImageChanged(scrollingView_);
  RefreshIf(refresh);
}

void ZT_Scroller::ShowSelf() {
  ZT_View::ShowSelf();
  SynchScrollBars();
}

void ZT_Scroller::OnDrawSelf(ZT_Region&) {
  // For the border, which is drawn next.
  GetCanvas()->SetForegroundColor(gui::systemColor(gui::SystemColor::kButtonShadow));
}

void ZT_Scroller::OnSetCursor(const ZT_Point& point) {
  if (scrollingView_) scrollingView_->DoSetCursor(point);
}

bool ZT_Scroller::WantsWheelScrolling() { return scrollingView_ && verticalBar_ && verticalBar_->IsEnabled(); }

void ZT_Scroller::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_ScrollBar || !scrollingView_) return;
  // Starting from the present position keeps the other axis where it is when one bar moves.
  ZT_LongPoint target = scrollingView_->GetScrolledAmtLong();
  if (horizontalBar_ && message.GetSender() == horizontalBar_) target.SetH(horizontalBar_->GetLongControlValue());
  if (verticalBar_ && message.GetSender() == verticalBar_) target.SetV(verticalBar_->GetLongControlValue());
  scrollingView_->ScrollViewToLong(target.h(), target.v(), true);
}

gui::Result ZT_Scroller::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kHorizontalScroll) {
    // Goes through the virtual method, so a derived class that overrides it also gets the window's
    // messages.
    DoHorizontalScroll_Win(message.scroll, message.value);
  } else if (message.code == gui::MessageCode::kVerticalScroll) {
    DoVerticalScroll_Win(message.scroll, message.value);
  } else {
    return ZT_View::HandleWinProcMessage(message);
  }
  return 0;
}

// Returns a distance from the bar's value, not a position; 0 means there is nothing to scroll. A
// missing or disabled bar gives 0, and so does a unit of 0, which could not be divided by below.
int32_t ZT_Scroller::ScrollStep(const ZT_ScrollBar* bar, gui::ScrollCode code, int32_t thumb, int16_t unit,
                                int16_t page) const {
  if (!bar || !bar->IsEnabled() || unit <= 0) return 0;
  const int32_t value = bar->GetLongControlValue();
  const int64_t target = std::max<int64_t>(ZT_ScrollTarget(code, thumb, value, unit, page, liveTracking_), 0);
  // Without this test a value between units would move by itself: 100 with a unit of 16 would be
  // rounded to 112.
  if (target == value) return 0;
  // Rounds up so that the end can be reached: with a unit of 16, a thumb at 999,817 leads to
  // 999,824, beyond the last position 999,816 of a view 184 high on 1,000,000 rows, while rounding
  // down would stop at 999,808. Upward steps still move: a line up from 100 aims at 84 and lands
  // on 96.
  const int64_t onUnit = (target + unit - 1) / unit * unit;
  // Rounding up can pass INT32_MAX, so the cap is applied in 64 bits before the cast.
  return static_cast<int32_t>(std::min<int64_t>(onUnit, INT32_MAX) - value);
}

void ZT_Scroller::DoVerticalScroll_Win(gui::ScrollCode code, int32_t thumb) {
  if (!scrollingView_) return;
  const int32_t step =
      ScrollStep(verticalBar_, code, thumb, scrollingView_->GetScrollUnit().Height(), scrollingView_->Height());
  if (step != 0) scrollingView_->ScrollViewByLong(0, step, true);
}

void ZT_Scroller::DoHorizontalScroll_Win(gui::ScrollCode code, int32_t thumb) {
  if (!scrollingView_) return;
  const int32_t step =
      ScrollStep(horizontalBar_, code, thumb, scrollingView_->GetScrollUnit().Width(), scrollingView_->Width());
  if (step != 0) scrollingView_->ScrollViewByLong(step, 0, true);
}

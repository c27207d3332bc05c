// Where the rows of an information view lie, and which of them has the keyboard. They scroll by whole rows.
#include <algorithm>
#include <functional>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/resources/module_resources.h"
#include "framework/commander/commands.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/scrolling/scroll_bar.h"
#include "model/fields/plug_in_fields.h"
#include "platform/gui/port.h"

namespace {

// PlaceRows picks and orders the rows of rows_ that are shown into placed_, and Layout puts these
// below one another. Resizing, scrolling and moving the keyboard all end in Layout, which keeps
// firstVisible_ in range and the scroll bar in step. An index of a row here is its place in
// placed_, so it holds only until PlaceRows changes that list.
constexpr int32_t kTopMargin = 4;
constexpr int32_t kTextMargin = 8;

/// Where Tab goes within the row; null when it leaves the row.
ZT_M_Commander* nextStopIn(CInfoItem& row, bool backwards) {
  std::vector<ZT_M_Commander*> stops = row.GetTabStops();
  if (backwards) std::ranges::reverse(stops);
  const auto isCurrent = [](const ZT_M_Commander* stop) { return stop->IsCurrentTarget(); };
  auto next = stops.begin();
  if (row.IsTargetInside()) {
    next = std::ranges::find_if(stops, isCurrent);
    // When the target is inside the row but is none of its stops, the search goes on from the row
    // itself, if that is a stop. Otherwise the key leaves the row.
    if (next == stops.end()) next = std::ranges::find(stops, &row);
    if (next != stops.end()) ++next;
  }
  next = std::find_if(next, stops.end(), [](ZT_M_Commander* stop) { return stop->CanBecomeTarget(); });
  return next == stops.end() ? nullptr : *next;
}

}  // namespace

// Adds the heights of the rows above lastRow as long as they fit. With a height of 100 and rows of
// 30, row 5 takes 34 with the margin, row 4 makes it 64, row 3 makes it 94, and row 2 would make
// it 124, so the answer is 3. A row taller than the view is its own answer. lastRow must be a
// valid index in placed_.
int32_t CInfoContents::FirstVisibleFor(int32_t lastRow) const {
  int32_t first = lastRow;
  int32_t used = kTopMargin + placed_[lastRow]->Height();
  while (first > 0 && (used += placed_[first - 1]->Height()) <= Height()) --first;
  return first;
}

void CInfoContents::Layout() {
  lastFirstVisible_ = placed_.empty() ? 0 : FirstVisibleFor(static_cast<int32_t>(placed_.size()) - 1);
  firstVisible_ = std::clamp(firstVisible_, 0, lastFirstVisible_);
  const bool hasScrollBar = lastFirstVisible_ > 0;
  const int32_t width = Width() - (hasScrollBar ? ZT_ScrollBar::kThickness : 0);

  int32_t top = kTopMargin;
  // Starts so far above the view that the first visible row lands just at the top margin. With
  // rows of 30 and firstVisible_ at 2, top begins at -56.
  for (int32_t index = 0; index < firstVisible_; ++index) top -= placed_[index]->Height();
  rowsPerPage_ = 0;
  for (int32_t index = 0; index < std::ssize(placed_); ++index) {
    CInfoItem& row = *placed_[index];
    // The margin would show the edge of the row above.
    row.LayoutControls(index < firstVisible_ ? top - kTopMargin : top, width, labelWidth_);
    top += row.Height();
    // Counts only rows that are wholly in sight, so it stays 0 when the first visible one is
    // taller than the view.
    if (index >= firstVisible_ && top <= Height()) ++rowsPerPage_;
  }

  scrollBar_->SetPortBoundsRect({width, 0, width + ZT_ScrollBar::kThickness, Height()}, true);
  // The number of rows on the last page: with 10 rows and lastFirstVisible_ at 7 it is 3. Without
  // rows it is still 1.
  const int32_t page = std::max(static_cast<int32_t>(placed_.size()) - lastFirstVisible_, 1);
  scrollBar_->SetControlPageSize(page);
  scrollBar_->SetLongControlMax(lastFirstVisible_);
  scrollBar_->SetLongControlValue(firstVisible_, false);
  info::setShown(*scrollBar_, hasScrollBar);
}

void CInfoContents::PlaceRows() {
  const auto comesAndGoes = [](const CInfoItem* row) {
    return isSeldomFilled(row->GetField().uid) && !row->IsMandatory();
  };
  std::vector<CInfoItem*> placed = rows_;
  std::erase_if(placed, [&](const CInfoItem* row) {
    if (isOutOfReach_) return !StaysInUse(*row);
    // An empty row stays while the keyboard is in it, or it would vanish under the user.
    return comesAndGoes(row) && !row->HasValue() && !row->IsModified() && !row->IsTargetInside();
  });
  // Whoever describes one record after the other finds the usual texts at their places, and Tab goes from one to the
  // next. Otherwise a caption would replace the headline of those that have one.
  const auto last = std::find_if(placed.rbegin(), placed.rend(), [&](const CInfoItem* row) {
    return row->GetField().type == BaseType::kString && !row->IsReadOnly() && !comesAndGoes(row);
  });
  // The rows that come and go move behind the last editable text row that always stays; what
  // follows that one keeps its place. Without such a row the range is empty and nothing moves.
  std::stable_partition(placed.begin(), last.base(), std::not_fn(comesAndGoes));
  // An empty list goes on even if it was empty before, so that the rows are hidden and the scroll
  // bar is set.
  if (placed == placed_ && !placed.empty()) return;
  placed_ = std::move(placed);
  for (CInfoItem* row : rows_) info::setShown(*row, std::ranges::count(placed_, row) != 0);
  Layout();
}

void CInfoContents::OnDrawSelf(ZT_Region& region) {
  ZT_View::OnDrawSelf(region);
  if (!isOutOfReach_ || !placed_.empty()) return;
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.state().textColor = theme::text();
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText({kTextMargin, kTextMargin, Width() - kTextMargin, Height()},
                moduleString(info::Text::kOutOfReach).view(), {.wordBreak = true});
}

void CInfoContents::SetLabelWidth(int32_t width) {
  labelWidth_ = width;
  Layout();
}

void CInfoContents::ScrollToRow(int32_t index) {
  // May be out of range, since Layout clamps it.
  firstVisible_ = index;
  Layout();
}

void CInfoContents::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  Layout();
}

void CInfoContents::ListenForMessage(ZT_Message& message) {
  if (message.GetSender() == scrollBar_) ScrollToRow(scrollBar_->GetLongControlValue());
}

gui::Result CInfoContents::HandleWinProcMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kVerticalScroll) return ZT_View::HandleWinProcMessage(message);
  // A page step of the framework's keeps one row in sight; this one does not.
  const int64_t row =
      ZT_ScrollTarget(message.scroll, message.value, firstVisible_, 1, std::max(rowsPerPage_, 1) + 1, true);
  // Clamped while it still has 64 bits, so that narrowing can't change it.
  ScrollToRow(static_cast<int32_t>(std::clamp<int64_t>(row, 0, lastFirstVisible_)));
  return 0;
}

// ---- The keyboard

CInfoItem* CInfoContents::FindFocusedRow() const {
  const auto row = std::ranges::find_if(rows_, &CInfoItem::IsTargetInside);
  return row == rows_.end() ? nullptr : *row;
}

CInfoItem* CInfoContents::FindFocusable(bool backwards) const {
  std::vector<CInfoItem*> order = placed_;
  if (backwards) std::ranges::reverse(order);
  // Puts the focused row last, so it is found only when no other can take the keyboard. From B in
  // A, B, C, D the order is C, D, A, B, and backwards A, D, C, B.
  if (const auto focused = std::ranges::find(order, FindFocusedRow()); focused != order.end()) {
    std::ranges::rotate(order, focused + 1);
  }
  const auto next = std::ranges::find_if(order, &CInfoItem::CanBecomeTarget);
  return next == order.end() ? nullptr : *next;
}

void CInfoContents::FocusStop(CInfoItem& row, ZT_M_Commander& stop) {
  const auto index = static_cast<int32_t>(std::ranges::find(placed_, &row) - placed_.begin());
  // Scrolls no further than needed, and not at all when the row is wholly in sight. The row must
  // be in placed_.
  ScrollToRow(std::clamp(firstVisible_, FirstVisibleFor(index), index));
  SwitchTarget(&stop);
}

void CInfoContents::SetTargetSelf() {
  if (isOutOfReach_) return GetPlatformWindow()->setFocus();
  if (CInfoItem* first = FindFocusable(false)) FocusRow(*first);
}

bool CInfoContents::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyTab && !event.IsCtrlKeyDown()) {
    CInfoItem* const current = FindFocusedRow();
    if (ZT_M_Commander* stop = current ? nextStopIn(*current, event.IsShiftKeyDown()) : nullptr) {
      SwitchTarget(stop);
      return true;
    }
    CInfoItem* next = FindFocusable(event.IsShiftKeyDown());
    // From the last field of a panel the key goes on to the next panel.
    const auto place = [this](const CInfoItem* row) { return std::ranges::find(placed_, row) - placed_.begin(); };
    // Going forwards, a next row that lies above the current one means that the search has passed
    // the end; with Shift it is one that lies below.
    const bool wraps = current && next && (place(next) > place(current)) == event.IsShiftKeyDown();
    // In other windows than the collection's, Tab goes round within the rows.
    const bool leaves = GetContainingWindow() == &window_ && (!next || wraps || next == current);
    if (next && !leaves) {
      // The keyboard isn't in that row yet, so this is its first usable stop, or its last with
      // Shift.
      ZT_M_Commander* const stop = nextStopIn(*next, event.IsShiftKeyDown());
      FocusStop(*next, stop ? *stop : *next);
      return true;
    }
  }
  if (key != gui::kKeyBackspace && (key != gui::kKeyDelete || event.IsCharacter())) {
    return ZT_M_Commander::OnKeyDown(key, event);
  }
  if (CInfoItem* row = FindFocusedRow(); row && row->CanDo(kCmd_Clear)) row->Do(kCmd_Clear);
  // Handled even when nothing could be cleared, so the key goes no further.
  return true;
}

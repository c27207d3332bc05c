// Where a list view's items lie, and how it scrolls.
#include "framework/scrolling/scroll_bar.h"
#include "platform/gui/input.h"
#include "platform/gui/scroll_bar_widget.h"
#include "platform/gui/wheel.h"
#include "ui/list/list_view.h"

using gui::ScrollCode;

namespace {

constexpr int32_t kBarThickness = ZT_ScrollBar::kThickness;
constexpr int32_t kTileBorders = 4;
constexpr int32_t kTileFrames = 6;
constexpr int32_t kHorizontalStep = 10;

int32_t roundedToMultiple(int32_t length, int32_t unit) {
  // Rounds to the nearest multiple, an exact half downwards, and gives at least one unit: with a
  // unit of 20, 50 becomes 40, 51 becomes 60 and 5 becomes 20.
  const int32_t whole = length / unit + (length % unit > unit / 2 ? 1 : 0);
  return std::max(whole, 1) * unit;
}

/// Where a request leads from `position`; nothing for the end of a drag.
std::optional<int64_t> scrollTarget(const gui::Message& message, int64_t position, int32_t line, int32_t page,
                                    int32_t thumbUnit) {
  switch (message.scroll) {
    case ScrollCode::kLineUp:
      return position - line;
    case ScrollCode::kLineDown:
      return position + line;
    case ScrollCode::kPageUp:
      return position - page;
    case ScrollCode::kPageDown:
      return position + page;
    case ScrollCode::kThumbTrack:
    case ScrollCode::kThumbPosition:
      // The thumb counts in units of its bar. On the vertical one these are lines, so value 4 with
      // 3 tiles to a line means item 12.
      return int64_t{message.value} * thumbUnit;
    case ScrollCode::kEnd:
      break;
  }
  return std::nullopt;
}

void place(gui::Widget& bar, bool shown, const gui::Rect& frame) {
  bar.move({frame.left, frame.top});
  bar.resize(frame.size());
  bar.setVisible(shown);
}

}  // namespace

// The item sizes are computed on every call, but the list is arranged anew only if the mode
// changed or `force` is set. After a change of thumbnail size, spacing or frame in the same mode,
// a caller needs `force`.
tListviewMode CUI_Listview::SetViewMode(tListviewMode mode, bool force) {
  const tListviewMode previous = std::exchange(mode_, mode);
  const int32_t margins = kTileBorders + (look().showFrame ? kTileFrames : 0);
  // At least 1, since both sizes are used as divisors.
  itemHeight_ = std::max(IsReport() ? textHeight_ : minItemHeight_ + margins, 1);
  // The huge width makes a report come out at one item to a line in FitLines, so the same
  // arithmetic serves rows and tiles.
  itemWidth_ = IsReport() ? INT32_MAX : std::max(look().thumbnailSize + 2 * look().spacing + margins, 1);
  if (header_ && IsReport()) header_->Show();
  if (header_ && !IsReport()) header_->Hide();
  if (mode != previous || force) {
    RecalcScrollBars();
    InvalAll();
  }
  return previous;
}

// ---- Places

ZT_Rect CUI_Listview::GetContentBounds() const {
  return {0, IsReport() ? headerHeight_ : 0, Width() - (hasVerticalBar_ ? kBarThickness : 0),
          Height() - (hasHorizontalBar_ ? kBarThickness : 0)};
}

ZT_Rect CUI_Listview::PlaceOf(int32_t index) const {
  const ZT_Rect content = GetContentBounds();
  const int64_t position = int64_t{index} - first_;
  const int64_t top = content.top() + position / perLine_ * itemHeight_;
  const int64_t left = content.left() + position % perLine_ * itemWidth_;
  return {left, top, std::min<int64_t>(left + itemWidth_, content.right()), top + itemHeight_};
}

bool CUI_Listview::GetItemRect(int32_t index, ZT_Rect& rect, bool force) const {
  // `force` gives the place that follows from the arithmetic, also for an item out of sight or one
  // that does not exist.
  if (!force && !(IsItemDrawn(index) && HasItem(index))) return false;
  rect = PlaceOf(index);
  return true;
}

bool CUI_Listview::HitTest(const ZT_Point& point, int32_t* index) const {
  const ZT_Rect content = GetContentBounds();
  if (!content.Contains(point)) return false;
  const int32_t column = (point.h() - content.left()) / itemWidth_;
  *index = first_ + (point.v() - content.top()) / itemHeight_ * perLine_ + column;
  return column < perLine_ && IsItemDrawn(*index) && HasItem(*index);
}

// Pulls a width to a column edge if it lies within a third of a column from it. With columns of 90
// and 60 and no scrolling, 110 becomes 90 and 135 becomes 150, while 120 stays. The last column
// also attracts from beyond its right edge.
int32_t CUI_Listview::SnappedToColumn(int32_t width) const {
  int32_t left = -hScroll_;
  for (int32_t column = 1; column <= GetColumnCount(); ++column) {
    const int32_t right = left + header_->GetColumnWidth(column);
    const int32_t third = (right - left) / 3;
    const int32_t beyond = column == GetColumnCount() ? third : 0;
    if (left > 0 && width >= left && width <= left + third) return left;
    if (width >= right - third && width <= right + beyond) return right;
    left = right;
  }
  return width;
}

bool CUI_Listview::OptimizeSize(ZT_Size& size) const {
  size.Set(IsReport() ? SnappedToColumn(size.Width()) : roundedToMultiple(size.Width(), itemWidth_),
           roundedToMultiple(size.Height(), itemHeight_));
  return true;
}

int32_t CUI_Listview::GetBestWidthForPaletteWindow() {
  constexpr int32_t kWindowBorder = 4;
  constexpr int32_t kPaletteContent = 150;
  return 2 * kWindowBorder + kBarThickness + kPaletteContent;
}

// ---- Scroll bars

void CUI_Listview::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  RecalcScrollBars();
}

int32_t CUI_Listview::LineStartWithinLimits(int64_t item) const {
  const int64_t last = int64_t{count_} + perLine_ - visibleItems_ - 1;
  return static_cast<int32_t>(std::max<int64_t>(std::min(item, last), 0) / perLine_ * perLine_);
}

/// Each bar takes room from the other direction, so this starts without either and adds what is needed.
void CUI_Listview::FitLines() {
  const int32_t columnsWidth = IsReport() ? WidthOfColumns(GetColumnCount()) : 0;
  hasVerticalBar_ = hasHorizontalBar_ = false;
  // A bar is added but not taken away again within this loop, so it ends after three rounds at
  // most. A vertical bar may narrow the content so far that the columns need a horizontal one, and
  // the reverse holds for the height.
  for (bool added = true; added;) {
    const ZT_Rect content = GetContentBounds();
    perLine_ = std::max(content.Width() / itemWidth_, 1);
    visibleItems_ = std::max(content.Height() / itemHeight_, 1) * perLine_;
    const bool addsVertical = !hasVerticalBar_ && visibleItems_ < count_;
    const bool addsHorizontal = !hasHorizontalBar_ && columnsWidth > std::max<int32_t>(content.Width(), 0);
    hasVerticalBar_ |= addsVertical;
    hasHorizontalBar_ |= addsHorizontal;
    added = addsVertical || addsHorizontal;
  }
  // Must follow the loop, since the line starts and the limit depend on perLine_ and
  // visibleItems_.
  first_ = LineStartWithinLimits(first_);
  hScroll_ = hasHorizontalBar_ ? std::clamp(hScroll_, 0, columnsWidth - GetContentBounds().Width()) : 0;
  horizontalBar_->setRange(0, columnsWidth - 1, GetContentBounds().Width());
}

void CUI_Listview::PlaceBarsAndHeader() {
  const gui::Rect content = GetContentBounds();
  place(*verticalBar_, hasVerticalBar_, {content.right, content.top, content.right + kBarThickness, content.bottom});
  place(*horizontalBar_, hasHorizontalBar_, {0, content.bottom, content.right, content.bottom + kBarThickness});
  // The vertical bar counts lines, not items: 10 items at 3 to a line run from 0 to 3.
  verticalBar_->setRange(0, (count_ - 1) / perLine_, visibleItems_ / perLine_);
  verticalBar_->setValue(first_ / perLine_);
  horizontalBar_->setValue(hScroll_);
  if (!header_) return;
  // The header moves left by hScroll_ and grows by as much, so its right end still reaches the
  // edge of the pane: 300 wide and scrolled by 50, it is 350 wide at -50.
  const ZT_Size headerSize(std::min<int32_t>(Width() + hScroll_, INT16_MAX), headerHeight_);
  if (header_->GetSize() != headerSize) header_->SetSize(headerSize);
  header_->SetLocation({-hScroll_, 0}, true);
}

void CUI_Listview::RecalcScrollBars() {
  const auto arrangement = [this] { return std::tuple(first_, hScroll_, perLine_, visibleItems_, GetContentBounds()); };
  const auto before = arrangement();
  FitLines();
  PlaceBarsAndHeader();
  // Repaints only on a difference. OnDrawSelf calls this method as well, and would otherwise ask
  // for a new painting with each one.
  if (arrangement() != before) InvalAll();
}

void CUI_Listview::SetCurrentVScrollValue() {
  if (GetDrawing()) verticalBar_->setValue(first_ / perLine_);
}

// ---- Scrolling

void CUI_Listview::ScrollWindowExLV(gui::Widget* window, int32_t dx, int32_t dy, const ZT_Rect& area,
                                    ZT_Region& exposed) {
  window->scrollPixels(dx, dy, area);
  // What was already waiting to be painted moves along with the pixels. Then the strip that the
  // move uncovers is added: for an area 100 high moved up by 20, that is 80 to 100.
  exposed.Offset(dx, dy);
  exposed += ZT_Region(area) - ZT_Region(area + ZT_Point(dx, dy));
}

void CUI_Listview::ScreenScrolling(int32_t dy, ZT_Region& exposed) {
  ZT_Rect lines = GetContentBounds();
  // Limits the move to whole lines, so that the space below them stays where it is.
  lines.SetBottom(std::min<int32_t>(lines.top() + visibleItems_ / perLine_ * itemHeight_, lines.bottom()));
  ScrollWindowExLV(GetPlatformWindow(), 0, -dy, lines, exposed);
}

/// Lines that stay in sight are moved, so that the owner is asked only for the new ones.
void CUI_Listview::ShowFromItem(int32_t first) {
  const int32_t distance = first - std::exchange(first_, first);
  verticalBar_->setValue(first_ / perLine_);
  // The frame then marks first_ and not an item. Moved pixels would carry it away from the top.
  const bool focusMarksAPlace = focused_ == kNoItem && focusTracking_;
  if (std::abs(distance) >= visibleItems_ || distance % perLine_ != 0 || !GetDrawing() || focusMarksAPlace ||
      showsPartialLine_) {
    return InvalAll();
  }
  ZT_Region exposed;
  ScreenScrolling(distance / perLine_ * itemHeight_, exposed);
}

void CUI_Listview::VScrollTo(int32_t item, bool refresh) {
  const int32_t first = LineStartWithinLimits(item);
  if (item == first_ || first == first_) return;
  first_ = first;
  verticalBar_->setValue(first_ / perLine_);
  // Without `refresh` the repaint is left to the caller, but the listeners are told of the
  // scrolling either way.
  if (refresh) InvalAll();
  Notify(kMessageType_ScrollBar, 0);
}

void CUI_Listview::AssureFocusedItemIsVisible() {
  if (!HasItem(focused_) || FocusedItemIsInVisibleArea()) return;
  // Must be found out before ShowFromItem changes first_.
  const bool wasSpoken = focused_ >= first_ && focused_ < first_ + countAccessibleRows();
  const int32_t lineStart = focused_ / perLine_ * perLine_;
  // Scrolls no further than needed. With 3 to a line and 9 visible, item 13 is in the line of 12:
  // coming from below, that line goes to the top; coming from above, the list starts at 6 and it
  // is the last one.
  ShowFromItem(FocusedItemIsAboveVisibleArea() ? lineStart : lineStart + perLine_ - visibleItems_);
  // Screen readers know only the rows in sight.
  if (!wasSpoken) gui::announceFocusedRow(*GetPlatformWindow());
}

void CUI_Listview::OnVerticalScroll(const gui::Message& message) {
  const int32_t first =
      LineStartWithinLimits(scrollTarget(message, first_, perLine_, visibleItems_, perLine_).value_or(first_));
  if (first == first_) return;
  ShowFromItem(first);
  Notify(kMessageType_ScrollBar, 0);
}

void CUI_Listview::OnHorizontalScroll(const gui::Message& message) {
  const auto target = scrollTarget(message, hScroll_, kHorizontalStep, GetContentBounds().Width(), 1);
  if (!target) return;
  // May lie outside the range for a moment; FitLines clamps it.
  hScroll_ = static_cast<int32_t>(*target);
  RecalcScrollBars();
  // Needed besides the call above, which compares with an hScroll_ that has already changed and so
  // may see no difference.
  InvalAll();
}

gui::Result CUI_Listview::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case gui::MessageCode::kLeftDoubleClick: {
      // The focus goes where an item is clicked, and stays with it when the order changes.
      int32_t index = kNoItem;
      if (HitTest(ZT_Point(message.position), &index) && index == focused_) break;
      // A double click on an item without the focus goes through this method again as a first
      // press. One on the focused item passes on as it is.
      return HandleWinProcMessage(gui::asFirstPress(message));
    }
    case gui::MessageCode::kVerticalScroll:
      OnVerticalScroll(message);
      return 0;
    case gui::MessageCode::kHorizontalScroll:
      OnHorizontalScroll(message);
      return 0;
    case gui::MessageCode::kMouseWheel:
      if (IsReport()) {
        gui::Message lines = message;
        // Changed in a copy, since the message itself is constant. Tiles pass the wheel on
        // unscaled.
        lines.value *= gui::wheelScrollLines();
        return ZT_View::HandleWinProcMessage(lines);
      }
      break;
    case gui::MessageCode::kLeftButtonDown:
      // The pane becomes the target before it hears of the press.
      hadFocusBeforePress_ = looksFocused_;
      break;
    case gui::MessageCode::kSetFocus:
    case gui::MessageCode::kKillFocus:
      if (focusTracking_) SetHasFocus(message.code == gui::MessageCode::kSetFocus);
      break;
    default:
      break;
  }
  return ZT_View::HandleWinProcMessage(message);
}

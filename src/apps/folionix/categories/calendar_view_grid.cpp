// The calendar's grid on screen, and what the mouse and the keys do there.
#include <algorithm>
#include <chrono>

#include "apps/folionix/categories/calendar_texts.h"
#include "apps/folionix/categories/calendar_view.h"
#include "apps/folionix/controls/status_item.h"
#include "base/resources/module_resources.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/mouse/mouse_tracker.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/input.h"
#include "platform/gui/port.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

/// The title, the names of the weekdays, and six weeks.
constexpr int32_t kRows = 8;
constexpr int32_t kWeekdayRow = 1;
constexpr int32_t kFirstWeekRow = 2;
constexpr int32_t kMonthColumns = 3;
constexpr int32_t kMargin = 6;
constexpr int32_t kSmallestWidth = 210;
constexpr int32_t kSmallestHeight = 128;
constexpr int32_t kLargestWidth = 336;
constexpr int32_t kLargestHeight = 224;
constexpr gui::Size kCorner{6, 6};
constexpr int32_t kTintPercent = 16;
constexpr int32_t kInkPercent = 70;
constexpr gui::TextFormat kCentered{.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true};

bool touches(const gui::Rect& a, const gui::Rect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

gui::Color paper() { return gui::systemColor(gui::SystemColor::kWindow); }

// A click on this day with Ctrl and Shift shows a hidden countdown.
constexpr CalendarPage kOpeningMonth{2006, 6};
constexpr int32_t kOpeningDay = 9;

void showCountdown() {
  using namespace std::chrono;
  const days left = sys_days(2010y / June / 5) - floor<days>(system_clock::now());
  dlgShowDialog(kDlgIconNone, CXString::formatted(u"FIFA World Cup 2010: %d Days", static_cast<int32_t>(left.count())),
                kDlgOK);
}

}  // namespace

// ---- Geometry

ZT_Size CCalenderSubView::GetMinSize() {
  return {kSmallestWidth + 2 * kMargin, roomForText(kSmallestHeight) + 2 * kMargin + CStatusItem::UsualHeight()};
}

void CCalenderSubView::OnSetSize(const ZT_Size& size) {
  CGenericSubView::OnSetSize(size);
  DoRefresh();
}

ZT_Rect CCalenderSubView::GridRect() const {
  const int32_t top = CStatusItem::UsualHeight() + kMargin;
  const auto width = std::clamp<int32_t>(Width() - 2 * kMargin, kSmallestWidth, roomForText(kLargestWidth));
  const auto height =
      std::clamp<int32_t>(Height() - top - kMargin, roomForText(kSmallestHeight), roomForText(kLargestHeight));
  const int32_t left = std::max(0, (Width() - width) / 2);
  return ZT_Rect(left, top, left + width, top + height);
}

ZT_Rect CCalenderSubView::SlotRect(int32_t row, int32_t column, int32_t columns) const {
  const ZT_Rect grid = GridRect();
  const int32_t rows = page_.showYear ? 1 + CalendarPage::kMonths / kMonthColumns : kRows;
  const int32_t width = grid.Width() / columns;
  const int32_t height = grid.Height() / rows;
  return {grid.GetLeftTop() + ZT_Point(column * width, row * height), ZT_Size(width - 1, height - 1)};
}

ZT_Rect CCalenderSubView::GetCellRect(int32_t cell) const {
  if (cell == kTitleCell) return SlotRect(0, 0, 1);
  if (page_.showYear) return SlotRect(1 + (cell - 1) / kMonthColumns, (cell - 1) % kMonthColumns, kMonthColumns);
  constexpr int32_t kDays = CalendarPage::kWeekdays;
  const int32_t slot = page_.firstColumn(CalendarPage::firstWeekday()) + cell - 1;
  return SlotRect(kFirstWeekRow + slot / kDays, slot % kDays, kDays);
}

std::optional<int32_t> CCalenderSubView::CellWithRecordsAt(const ZT_Point& point) const {
  for (int32_t cell = kTitleCell; cell <= page_.countCells(); ++cell) {
    if (GetCount(cell) > 0 && GetCellRect(cell).Contains(point)) return cell;
  }
  return std::nullopt;
}

// ---- Drawing

CXString CCalenderSubView::TextOf(int32_t cell) const {
  const auto monthName = [](int32_t month) { return moduleString(calendar_text::kJanuary + month - 1); };
  if (cell != kTitleCell) return page_.showYear ? monthName(cell) : CXString(cell);
  return page_.showYear ? CXString(page_.year) : CXString(page_.year) + ' ' + monthName(page_.month);
}

void CCalenderSubView::DrawCell(gui::Port& port, int32_t cell) const {
  const gui::Rect area = GetCellRect(cell);
  const bool hasRecords = GetCount(cell) > 0;
  const bool selected = selection_.contains(cell);
  const bool tinted = hasRecords && cell != kTitleCell;
  const gui::Color ink = gui::systemColor(gui::SystemColor::kWindowText);
  const gui::Color fill =
      selected ? theme::accent() : theme::mixed(paper(), theme::accent(), tinted ? kTintPercent : 0);
  port.state().brush = {fill};
  port.state().pen = {hovered_ == cell ? theme::accent() : fill};
  port.drawRoundedRectangle(area, kCorner);
  port.state().font = gui::Font({.bold = hasRecords || cell == kTitleCell});
  port.state().textColor = selected     ? gui::systemColor(gui::SystemColor::kHighlightText)
                           : hasRecords ? theme::mixed(ink, theme::accent(), kInkPercent)
                                        : ink;
  port.drawText(area, TextOf(cell), kCentered);
}

void CCalenderSubView::OnDrawSelf(ZT_Region& region) {
  CGenericSubView::OnDrawSelf(region);
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.fill(gui::Rect{0, CStatusItem::UsualHeight(), Width(), Height()}, {paper()});
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.state().textColor = theme::text(false);
  for (int32_t column = 0; !page_.showYear && column < CalendarPage::kWeekdays; ++column) {
    const int32_t weekday = (column + CalendarPage::firstWeekday()) % CalendarPage::kWeekdays;
    port.drawText(SlotRect(kWeekdayRow, column, CalendarPage::kWeekdays),
                  moduleString(calendar_text::kMonday + weekday), kCentered);
  }
  for (int32_t cell = kTitleCell; cell <= page_.countCells(); ++cell) DrawCell(port, cell);
  if (HasFocus()) port.frame(gui::Region(GridRect()), {theme::focusFrame()}, 1);
}

// ---- The keyboard

bool CCalenderSubView::CanBecomeTarget() {
  return IsVisible() && GetCount(kTitleCell) > 0 && (gui::currentKeyState() & gui::kLeftButton) == 0;
}

void CCalenderSubView::ShowFocus(bool focused) {
  SetFocus(focused);
  SaySelection();
  if (focused) GetPlatformWindow()->setFocus();
  DoRefresh();
}

void CCalenderSubView::SaySelection() {
  const int32_t cell = selection_.empty() ? kTitleCell : *selection_.begin();
  const CXString place = cell == kTitleCell ? CXString() : CXString(" ") + TextOf(cell);
  gui::setAccessibleName(*GetPlatformWindow(), TextOf(kTitleCell) + place + u": " + CountText(cell));
}

/// The arrows go from one cell with records to the next.
bool CCalenderSubView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyReturn) {
    SearchSelected();
    return true;
  }
  const bool isArrow = !event.IsCharacter() && key >= gui::kKeyLeft && key <= gui::kKeyDown;
  if (!isArrow || event.IsCtrlKeyDown()) return ZT_M_Commander::OnKeyDown(key, event);
  const int32_t step = key == gui::kKeyRight || key == gui::kKeyDown ? 1 : -1;
  const int32_t last = page_.countCells();
  int32_t cell = selection_.empty() ? (step > 0 ? 0 : last + 1) : *selection_.begin();
  do cell += step;
  while (cell >= 1 && cell <= last && GetCount(cell) == 0);
  if (cell < 1 || cell > last) return true;
  SelectCell(cell, 0);
  SaySelection();
  return true;
}

// ---- The mouse

CXString CCalenderSubView::GetHelpString(const ZT_Point& point) {
  const auto cell = CellWithRecordsAt(point);
  return cell ? CountText(*cell) : CXString();
}

CXString CCalenderSubView::CountText(int32_t cell) const {
  const int32_t count = GetCount(cell);
  return CXString::formatted(moduleString(count == 1 ? calendar_text::kOneRecord : calendar_text::kRecordCount), count);
}

void CCalenderSubView::Hover(std::optional<int32_t> cell) {
  if (std::exchange(hovered_, cell) != cell) DoRefresh();
}

void CCalenderSubView::SelectCell(int32_t cell, int16_t keyState) {
  selection_.erase(kTitleCell);
  if (selection_.empty()) anchor_ = keyState & gui::kShift ? 1 : cell;
  if (cell == kTitleCell) {
    selection_ = {kTitleCell};
  } else if (keyState & gui::kControl) {
    if (!selection_.erase(cell)) selection_.insert(cell);
  } else if (keyState & gui::kShift) {
    selection_.clear();
    for (int32_t each = std::min(anchor_, cell); each <= std::max(anchor_, cell); ++each) {
      if (GetCount(each) > 0) selection_.insert(each);
    }
  } else if (!selection_.contains(cell)) {
    selection_ = {anchor_ = cell};
  }
  DoRefresh();
}

void CCalenderSubView::TrackRubberBand(ZT_Point start) {
  selection_.clear();
  DoRefresh();
  ZT_MouseTracker(this, [&](ZT_Pane*, ZT_Point& point, void*) {
    const gui::Rect band{std::min(start.h(), point.h()), std::min(start.v(), point.v()),
                         std::max(start.h(), point.h()) + 1, std::max(start.v(), point.v()) + 1};
    selection_.clear();
    for (int32_t cell = 1; cell <= page_.countCells(); ++cell) {
      if (GetCount(cell) > 0 && touches(band, GetCellRect(cell))) selection_.insert(cell);
    }
    if (!selection_.empty()) anchor_ = *selection_.begin();
    DoRefresh();
  }).TrackMouse(start);
}

void CCalenderSubView::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t keyState) {
  const bool isOpeningMonth = !page_.showYear && page_.year == kOpeningMonth.year && page_.month == kOpeningMonth.month;
  if (isOpeningMonth && (keyState & gui::kControl) && (keyState & gui::kShift) &&
      GetCellRect(kOpeningDay).Contains(point)) {
    return showCountdown();
  }
  clicked_ = CellWithRecordsAt(point);
  if (clicked_) return SelectCell(*clicked_, keyState);
  TrackRubberBand(point);
}

void CCalenderSubView::OnDoubleClick(ZT_Event&, ZT_Point& point, int16_t keyState) {
  const auto cell = CellWithRecordsAt(point);
  if (!cell) return;
  if (page_.showYear && cell != kTitleCell && (keyState & gui::kControl)) return ShowPage({page_.year, *cell, false});
  if (!selection_.contains(*cell)) SelectCell(*cell, keyState);
  SearchSelected();
}

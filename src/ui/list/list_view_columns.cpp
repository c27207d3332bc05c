// A list view's columns, and what it does about the messages of their header.
#include "base/resources/module_resources.h"
#include "ui/list/list_view.h"

namespace {

constexpr int32_t kNoColumnsString = 52014;
constexpr int16_t kDummyColumnWidth = 200;
constexpr int32_t kTextMargins = 4;

}  // namespace

// Columns are numbered from 1 in the header, while `index` says after how many columns the new one
// goes: 0 puts it first. An index beyond the end is cut to the count, so with 3 columns an index
// of 7 gives place 4. The answer is true even where nothing was inserted.
bool CUI_Listview::InsertColumn(int32_t index, const ZT_S_WindoListItemInfo& info) {
  if (!header_ || index < 0) return true;
  ZT_S_WindoListItemInfo column = info;
  // GetColumnInfo takes this flag out again, so callers do not see it in the format they read
  // back.
  column.format |= kHeaderFormat_OwnerDraw;
  column.data = CUI_WindowListHeader::kEnabled | CUI_WindowListHeader::kAscending;
  header_->InsertItem(column, std::min(index, GetColumnCount()) + 1);
  InvalAll();
  return true;
}

ZT_S_WindoListItemInfo CUI_Listview::GetColumnInfo(int32_t column) const {
  ZT_S_WindoListItemInfo info = header_ ? header_->GetItem(column) : ZT_S_WindoListItemInfo();
  info.format &= ~kHeaderFormat_OwnerDraw;
  return info;
}

void CUI_Listview::SetColumnInfo(int32_t column, const ZT_S_WindoListItemInfo& info) {
  ZT_S_WindoListItemInfo changed = info;
  changed.format |= kHeaderFormat_OwnerDraw;
  if (header_) header_->SetItem(changed, column);
  InvalAll();
}

void CUI_Listview::DeleteColumn(int32_t column) {
  if (header_) header_->DeleteItem(column);
  InvalAll();
}

void CUI_Listview::DeleteAllColumns() {
  // Runs from the last column to the first, so that a deletion does not renumber the columns still
  // to go.
  for (int32_t column = GetColumnCount(); column > 0; --column) DeleteColumn(column);
}

void CUI_Listview::createDummyHeaderWithOneColumn(int32_t columnCount) {
  dummyHeader_ = columnCount == 0;
  if (!dummyHeader_ || !header_) return;
  InsertColumn(0, {.title = moduleString(kNoColumnsString), .width = kDummyColumnWidth});
  // OnColumnClicked ignores a disabled column, and DrawRow draws no fields while dummyHeader_ is
  // set.
  header_->SetEnablingState(1, false);
}

int32_t CUI_Listview::WidthOfColumns(int32_t count) const {
  int32_t total = 0;
  for (int32_t column = std::min(count, GetColumnCount()); column > 0; --column) {
    total += header_->GetColumnWidth(column);
  }
  return total;
}

void CUI_Listview::WidenOnlyColumnFor(const CXString& text) {
  if (GetColumnCount() != 1) return;
  ZT_S_WindoListItemInfo column = GetColumnInfo(1);
  // One more, since a text that fits to the pixel may be cut all the same.
  const int32_t needed = FontFor(GetTextTrait()).width(text.view()) + kTextMargins + 1;
  if (column.width >= needed) return;
  // The width is held in 16 bits, so a longer text stops at INT16_MAX instead of wrapping to a
  // negative width.
  column.width = static_cast<int16_t>(std::min<int32_t>(needed, INT16_MAX));
  SetColumnInfo(1, column);
}

void CUI_Listview::setSortDirection(int32_t direction) {
  if (header_) header_->setSortDirection(direction);
  // The order is mirrored and the focus follows its item: of 10 items, the one at 2 ends up at 7.
  if (focused_ != kNoItem) SetFocusedItem(count_ - focused_ - 1);
}

void CUI_Listview::NativeNotifyHeaderEvent(tHeaderEventKind kind, int32_t column) {
  if (kind != kHeaderEvent_ColumnClicked || !header_) return;
  const bool reverses = std::exchange(sortColumn_, column) == column;
  // A second click on the same column flips its stored direction. A click on another column takes
  // that column's direction as it was left.
  const bool ascending = header_->GetAscending(column) != reverses;
  header_->SetAscending(column, ascending);
  header_->setSortDirection(ascending ? CUI_WindowListHeader::kSortAscending : CUI_WindowListHeader::kSortDescending);
}

void CUI_Listview::OnColumnClicked(int32_t column) {
  if (!header_->GetEnablingState(column)) return;
  // The owner's callback may destroy this list, so no member may be touched after it until this
  // has been checked.
  const auto alive = Alive();
  // Cleared before the click is handled and read afterwards, so a true value there was set during
  // the handling.
  noActiveColumn_ = false;
  if (headerFunc_) {
    headerFunc_(kHeaderEvent_ColumnClicked, column, userData_);
  } else {
    NativeNotifyHeaderEvent(kHeaderEvent_ColumnClicked, column);
  }
  if (alive.expired()) return;
  if (noActiveColumn_) {
    header_->SetAllHeaderColumnsToNonActive();
  } else {
    header_->SetUnderlinedColumn(column);
  }
  header_->DoRefresh();
}

void CUI_Listview::ListenForMessage(ZT_Message& message) {
  if (!header_ || message.GetSender() != header_) return;
  const ZT_MESSAGE_TYPE type = message.GetType();
  if (type == kMessageType_ColumnClicked) return OnColumnClicked(message.GetMessage());
  // Whatever else the header reports is taken as a possible change of widths. A click has returned
  // above, without this work.
  RecalcScrollBars();
  InvalAll();
  if (type == kMessageType_ColumnResized) Notify(kMessageType_ColumnResized, 0);
}

#include "ui/list/list_header.h"

#include "framework/graphics/theme.h"
#include "platform/gui/port.h"

namespace {

constexpr int16_t kTitleMargin = 4;
constexpr int32_t kTriangleRoom = 15;
constexpr int32_t kTriangleFromEdge = 6;
constexpr int32_t kTriangleRows = 5;

gui::Alignment alignmentOf(const ZT_S_WindoListItemInfo& info) {
  if (info.format & kHeaderFormat_Right) return gui::Alignment::kRight;
  return info.format & kHeaderFormat_Center ? gui::Alignment::kCenter : gui::Alignment::kLeft;
}

}  // namespace

void CUI_WindowListHeader::setSortDirection(int32_t direction) {
  sortDirection_ = direction;
  DoRefresh();
}

int32_t CUI_WindowListHeader::GetColumnWidth(int32_t column) const {
  const auto shown = Header_GetItem_Unicode(column - 1);
  return shown ? shown->width : 0;
}

void CUI_WindowListHeader::SetMaskValue(int32_t column, ColumnFlag flag, bool on) {
  if (HasFlag(column, flag) == on) return;
  ZT_S_WindoListItemInfo info = GetItem(column);
  info.data ^= flag;
  SetItem(info, column);
}

void CUI_WindowListHeader::SetUnderlinedColumn(int32_t column) {
  for (int32_t each = 1; each <= GetItemCount(); ++each) SetMaskValue(each, kActive, each == column);
}

void CUI_WindowListHeader::DrawItem(gui::Port& port, int32_t column, const ZT_Rect& area) {
  const ZT_S_WindoListItemInfo info = GetItem(column);
  const bool active = HasFlag(column, kActive);
  ZT_Rect room = area;
  room.Inset(kTitleMargin, 0);

  const gui::PortStateGuard state(port);
  port.state().font = gui::Font({.underline = active});
  port.state().textColor = theme::text(HasFlag(column, kEnabled));
  port.drawText(room, info.title.view(),
                {.alignment = alignmentOf(info), .singleLine = true, .centerVertically = true, .endEllipsis = true});
  if (active) DrawTriangle(port, info, room, port.state().font.width(info.title.view()));
}

void CUI_WindowListHeader::DrawTriangle(gui::Port& port, const ZT_S_WindoListItemInfo& info, const ZT_Rect& area,
                                        int32_t textWidth) {
  if (textWidth + kTriangleRoom >= area.Width()) return;
  const bool atLeft = alignmentOf(info) == gui::Alignment::kRight;
  const int32_t tip = atLeft ? area.left() + kTriangleFromEdge : area.right() - kTriangleFromEdge;
  const int32_t top = (area.top() + area.bottom()) / 2 - kTriangleRows / 2;
  for (int32_t row = 0; row < kTriangleRows; ++row) {
    const int32_t reach = sortDirection_ == kSortAscending ? row : kTriangleRows - 1 - row;
    port.fill(gui::Rect{tip - reach, top + row, tip + reach + 1, top + row + 1}, {theme::text()});
  }
}

gui::Result CUI_WindowListHeader::On_WM_DRAWITEM(const gui::Message& message) {
  DrawItem(*message.port, message.item + 1, ZT_Rect(message.area));
  return 1;
}

gui::Result CUI_WindowListHeader::HandleWinProcMessage(const gui::Message& message) {
  // The second of two quick clicks on a title reverses the order like any other.
  if (message.code == gui::MessageCode::kLeftDoubleClick) return gui::Widget::passOn(message);
  return ZT_WindowListHeader::HandleWinProcMessage(message);
}

gui::Result CUI_WindowListHeader::On_WM_NOTIFY(const gui::Message& message) {
  std::vector<ZT_S_WindoListItemInfo>& columns = GetWindowItemsArray();
  if (message.item < 0 || message.item >= std::ssize(columns)) return 0;
  columns[message.item].width = static_cast<int16_t>(std::min<int32_t>(GetColumnWidth(message.item + 1), INT16_MAX));

  const auto tell = [&](ZT_MESSAGE_TYPE type) { BroadcastMessage(ZT_Message(this, type, message.item + 1)); };
  switch (message.notification) {
    case gui::Notification::kBeginTrack:
      tell(kMessageType_ColumnResizeStarted);
      break;
    case gui::Notification::kTrack:
      tell(kMessageType_ColumnResizing);
      break;
    case gui::Notification::kEndTrack:
      tell(kMessageType_ColumnResized);
      break;
    case gui::Notification::kItemClicked:
      if (sortingMode_) tell(kMessageType_ColumnClicked);
      break;
    default:
      break;
  }
  return 0;
}

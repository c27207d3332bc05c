/*
 * Holds each column twice, as an item in items_ and as a column of the header control, and
 * converts between them with columnOf. Inserting and deleting must reach both at the same index,
 * or positions would name different columns in each. Positions from callers start at 1 and lose 1
 * on the way in. Clicks come back from the control as notifications and go out to listeners as
 * messages.
 */
#include "framework/panes/window_list_header.h"

#include "framework/graphics/numbered_resource.h"
#include "framework/messages/message.h"

namespace {

gui::HeaderColumn columnOf(const ZT_S_WindoListItemInfo& item) {
  gui::HeaderColumn column{.title = std::u16string(item.title.view()),
                           .width = item.width,
                           .ownerDrawn = (item.format & kHeaderFormat_OwnerDraw) != 0,
                           .data = item.data};
  if (item.format & kHeaderFormat_Right) column.alignment = gui::Alignment::kRight;
  // Tested after the right alignment, so centring wins if a format has both bits.
  if (item.format & kHeaderFormat_Center) column.alignment = gui::Alignment::kCenter;
  if (item.bitmap != ZT_S_WindoListItemInfo::kNoBitmap) column.image = graphics::loadBitmap(item.bitmap);
  return column;
}

}  // namespace

ZT_WindowListHeader::ZT_WindowListHeader(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_E_HEADER_STYLE style)
    : ZT_View(superview, info, false) {
  // The base was told not to create a window. Header() casts whatever window the pane has, so the
  // control must be adopted before the first call to it.
  AdoptWindow(std::make_unique<gui::HeaderWidget>(nullptr, style == ZT_E_HEADER_STYLE::kButtons));
  // Clear of the border of the list below.
  Header().move(location_ + ZT_Point(1, 0));
}

void ZT_WindowListHeader::InsertItem(const ZT_S_WindoListItemInfo& item, int16_t position) {
  // Positions out of range are pulled in: with two columns, 0 inserts at the front and 9 appends
  // at index 2.
  const int32_t index = std::clamp<int32_t>(position - 1, 0, std::ssize(items_));
  items_.insert(items_.begin() + index, item);
  Header_InsertItem_Unicode(index, columnOf(item));
}

void ZT_WindowListHeader::DeleteItem(int16_t position) {
  if (HasItem(position)) items_.erase(items_.begin() + position - 1);
  Header().remove(position - 1);
}

ZT_S_WindoListItemInfo ZT_WindowListHeader::GetItem(int16_t position) const {
  return HasItem(position) ? items_[position - 1] : ZT_S_WindoListItemInfo();
}

void ZT_WindowListHeader::SetItem(const ZT_S_WindoListItemInfo& item, int16_t position) {
  const std::optional<gui::HeaderColumn> shown = Header_GetItem_Unicode(position - 1);
  // Both sides must know the column before either is changed, so a failed call leaves them as they
  // were.
  if (!HasItem(position) || !shown) return;
  items_[position - 1] = item;
  gui::HeaderColumn column = columnOf(item);
  column.title = shown->title;
  Header_SetItem_Unicode(position - 1, column);
}

gui::Result ZT_WindowListHeader::HandleWinProcMessage(const gui::Message& message) {
  switch (message.code) {
    case gui::MessageCode::kPaint:
    case gui::MessageCode::kMouseMove:
    case gui::MessageCode::kLeftButtonDown:
    case gui::MessageCode::kRightButtonDown:
      // These messages go straight to the widget and past the view's own handling of painting and
      // the mouse.
      return gui::Widget::passOn(message);
    default:
      return ZT_View::HandleWinProcMessage(message);
  }
}

gui::Result ZT_WindowListHeader::On_WM_NOTIFY(const gui::Message& message) {
  if (message.notification != gui::Notification::kItemClicked) return 0;
  ZT_Message click(this, kMessageType_Selection, message.item);
  BroadcastMessage(click);
  return 0;
}

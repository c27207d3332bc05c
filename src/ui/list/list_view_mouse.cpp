// How a list view answers the mouse: clicks, the context menu, tool tips, and drags from it and over it.
#include "framework/events/event.h"
#include "framework/tooltips/tool_tip_attachment.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "framework/transfer/offered_data.h"
#include "platform/gui/drop_site.h"
#include "ui/list/list_view.h"

namespace {

// Distance in from the corner or the row's left edge for a menu opened by keyboard.
constexpr int16_t kMenuOffset = 10;
// The scrolling zones reach this far above and below the content, so a drag that overshoots the
// edge goes on scrolling.
constexpr int32_t kAutoScrollReach = 1000;
constexpr int32_t kTileAutoScrollDepth = 5;

/// Files that a list has no use for are its window's, as anywhere else in that window. A record list takes files
/// itself, so its refusal is final.
gui::Widget* receiverOfFiles(CUI_Listview& list, IDataObject* data) {
  if (list.isInMainRecordView()) return nullptr;
  const bool hasFiles = offers(data, gui::kFormatFiles);
  return hasFiles ? gui::fileReceiverAbove(*list.GetPlatformWindow()) : nullptr;
}

// The receiver gets the position in its own coordinates, since it is another widget than the list.
// If the data cannot be fetched, nothing is sent.
void handOverFiles(IDataObject* data, gui::Point onScreen, gui::Widget& receiver) {
  gui::DataBytes bytes;
  if (FAILED(data->GetData(gui::kFormatFiles, &bytes))) return;
  const std::vector<std::string> files = gui::unpackFileList(bytes);
  receiver.send({.code = gui::MessageCode::kDropFiles, .position = receiver.fromScreen(onScreen), .files = files});
}

}  // namespace

// ---- Clicks

void CUI_Listview::ToggleItem(int32_t index) {
  // With single selection, an unselected item goes through SelectOne, which clears the previous
  // one and moves the focus. Otherwise this one item changes its state and the rest of a multiple
  // selection stays.
  if (!multipleSelection_ && !IsSelected(index)) return SelectOne(index);
  SetSelectItem(index, !IsSelected(index));
}

// Ctrl is looked at before Shift, so with both down the item is toggled. A Shift click without an
// anchor counts as a plain click. The two early returns leave clicked_ and clickSelected_ alone,
// which therefore describe plain clicks.
void CUI_Listview::ClickItem(int32_t index, const ZT_Event& event) {
  SetFocusedItem(index);
  if (event.IsCtrlKeyDown()) return ToggleItem(index);
  if (event.IsShiftKeyDown() && multipleSelection_ && anchor_ != kNoItem) return SelectClickedRange(anchor_, index);
  clicked_ = true;
  // The others stay selected for now, since the user may be about to drag them all.
  clickSelected_ = !IsSelected(index);
  if (clickSelected_) SelectOne(index);
}

// Second half of a click without Ctrl. With five items selected, a press on one of them keeps all
// five for the drag. If no drag came of it and Shift is up, the selection narrows to the focused
// item, which ClickItem has just set to the pressed one.
void CUI_Listview::DragOrNarrowSelection(const ZT_Event& event) {
  const auto alive = Alive();
  uint32_t effect = gui::kDropCopy | gui::kDropLink;
  wasDropped_ = false;
  SetDragOffset(event.Where());
  const bool dropped = DoDrag(event, &effect);
  wasDropped_ |= dropped;
  if (alive.expired() || dropped || WasDragStarted() || event.IsShiftKeyDown()) return;
  if (HasItem(focused_) && CountSelected() > 1) SelectOne(focused_);
}

void CUI_Listview::HandleMouseDown(ZT_Event& event, ZT_Point& point) {
  const auto alive = Alive();
  // The flag is used up by this press, so the next one starts from false unless it is set again in
  // between.
  hadFocusAtMouseDown_ = std::exchange(hadFocusBeforePress_, false);
  deferredClick_ = false;
  ZT_Pane::HandleMouseDown(event, point);
  if (alive.expired()) return;
  SwitchTarget(this);
  if (alive.expired()) return;
  GetPlatformWindow()->setFocus();

  // From here the press concerns either an item or the empty space. On empty space the selection
  // goes but the focus stays where it was, and no selection message is sent if nothing was
  // selected.
  if (int32_t index = kNoItem; FindClickedItem(point, &index)) {
    ClickItem(index, event);
    // A Ctrl click has already toggled its item, so neither a drag nor a narrowing may follow it.
    if (!alive.expired() && !event.IsCtrlKeyDown()) DragOrNarrowSelection(event);
  } else if (CountSelected() != 0) {
    DeselectAll();
  }
  if (!alive.expired()) Notify(kMessageType_ListMouseDown, ZT_Message::kNoMessage);
  UpdateMenus();
}

void CUI_Listview::HandleMouseUp(ZT_Event& event) {
  const auto alive = Alive();
  // The flag is cleared as it is read, so a click put off until the release toggles its item once.
  // The toggle notifies listeners, who may close the list, hence the check before the base class
  // is called.
  if (std::exchange(deferredClick_, false) && HasItem(focused_)) ToggleItem(focused_);
  if (!alive.expired()) ZT_View::HandleMouseUp(event);
}

void CUI_Listview::OnDoubleClick(ZT_Event&, ZT_Point&, int16_t) {
  Notify(kMessageType_ListClick, kListMessage_DoubleClick);
}

// With the mouse, the menu concerns the item under it: an unselected item becomes the only
// selected one, while a selected item keeps the whole selection. Empty space still gives a menu as
// long as something is selected. From the keyboard the selection stays as it is and only the place
// is worked out.
bool CUI_Listview::DoContextMenu(const ZT_Point& point, bool fromKeyboard) {
  int32_t index = kNoItem;
  if (!fromKeyboard) {
    const auto alive = Alive();
    const bool isOnItem = HitTest(point, &index);
    const bool isThere = FindClickedItem(point, &index);
    if (isOnItem && !isThere) return true;  // Nobody means the selected items by one that has gone meanwhile.
    if (isThere && !IsSelected(index)) SelectOne(index);
    return !alive.expired() && CountSelected() != 0 && ZT_View::DoContextMenu(point, false);
  }
  // The search starts from kNoItem and so finds the first selected item. In a report the menu
  // opens at the row's lower edge, 10 in from its left. For a tile 100 by 60 it opens 50 across
  // and 30 down, in the middle. Without such an item the content's corner serves.
  ZT_Point where = GetContentBounds().GetLeftTop() + ZT_Point(kMenuOffset, kMenuOffset);
  if (ZT_Rect place; GetNextSelect(index) && GetItemRect(index, place)) {
    where = IsReport() ? ZT_Point(place.left() + kMenuOffset, place.bottom())
                       : place.GetLeftTop() + ZT_Point(place.Width() / 2, place.Height() / 2);
  }
  return ZT_View::DoContextMenu(where, true);
}

// ---- Tool tips

void CUI_Listview::ShowToolTips(tListToolTipFunc text, void* data) {
  // A later call replaces the function and its data, while the attachment is made once and kept.
  toolTipFunc_ = std::move(text);
  toolTipData_ = data;
  if (toolTipAttachment_) return;
  toolTipAttachment_ = new ZT_ToolTipAttachment({}, this, ZT_ToolTipAttachment::kDefaultDelay, false, true);
  AddAttachment(toolTipAttachment_);
}

void CUI_Listview::OnMouseOn(ZT_Point& point) {
  if (!toolTipFunc_) return;
  int32_t index = kNoItem;
  // Set back on a miss, so that nothing HitTest may have written is taken for an item.
  if (!HitTest(point, &index)) index = kNoItem;
  // Moves within the same item end here, or the tip would be hidden and started again at each of
  // them.
  if (std::exchange(toolTipItem_, index) == index) return;

  SetHelpString(index == kNoItem ? CXString() : toolTipFunc_(index, toolTipData_));
  if (ZT_ToolTipsManager* tips = ZT_ToolTipsManager::Instance()) tips->HideToolTip();
  // The mouse has not left the list, so the attachment would not notice the change of item. It is
  // handed a made-up move as if the mouse had just come in, which starts the tip for the new item.
  const ZT_Event move({.code = gui::MessageCode::kMouseMove,
                       .window = GetPlatformWindow(),
                       .position = point,
                       .screenPosition = GetPlatformWindow()->toScreen(point)});
  DoEventAttachments(kEvent_MouseIn, reinterpret_cast<intptr_t>(&move));
}

// ---- Drags over the list

void CUI_Listview::TrackDropTargetItem(int32_t index) {
  if (index == dropTargetItem_) return;
  // The exchange yields the former target, so both the item that loses the mark and the one that
  // gets it are repainted.
  InvalItem(std::exchange(dropTargetItem_, index));
  InvalItem(index);
}

// Half a row in a report, for example 9 of 18.
int32_t CUI_Listview::AutoScrollDepth() const { return IsReport() ? itemHeight_ / 2 : kTileAutoScrollDepth; }

ZT_Rect CUI_Listview::GetUpperAutoScrollRect() const {
  const ZT_Rect content = GetContentBounds();
  return {content.left(), content.top() - kAutoScrollReach, content.right(), content.top() + AutoScrollDepth()};
}

// With the content's bottom at 200 and a depth of 9, the zone runs from 191 to 1200.
ZT_Rect CUI_Listview::GetLowerAutoScrollRect() const {
  const ZT_Rect content = GetContentBounds();
  return {content.left(), content.bottom() - AutoScrollDepth(), content.right(), content.bottom() + kAutoScrollReach};
}

// Scrolls by one line of items: with four to a line and first_ at 8, to 4 or to 12. The upper zone
// is asked first and wins where a low list makes the two overlap.
void CUI_Listview::AutoScroll(const ZT_Point& point) {
  if (GetUpperAutoScrollRect().Contains(point)) {
    VScrollTo(first_ - perLine_, true);
  } else if (GetLowerAutoScrollRect().Contains(point)) {
    VScrollTo(first_ + perLine_, true);
  }
}

bool CUI_Listview::OnCanAcceptDrag(IDataObject* data, uint16_t, gui::Point where, uint32_t* effect) {
  *effect = gui::kDropNone;
  const ZT_Point point(GetPlatformWindow()->fromScreen(where));
  // Scrolling comes before CanDrop, so that the answer concerns the item that now lies under the
  // mouse.
  AutoScroll(point);
  if (CanDrop(data, point, effect)) return true;
  if (!receiverOfFiles(*this, data)) return false;
  *effect = gui::kDropCopy;
  return true;
}

void CUI_Listview::OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) {
  // Kept in any case: another place of the list may take what this one refuses.
  GetDropTarget()->SetDataSource(data);
  // OnDragOver reads the data back from the drop target, so it has to be stored there before this
  // call.
  OnDragOver(keyState, where, effect);
}

void CUI_Listview::OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect) {
  // Set again on refusal, whatever CanDrop may have left in the effect.
  if (!OnCanAcceptDrag(GetDropTarget()->GetDataSource(), keyState, where, effect)) *effect = gui::kDropNone;
}

void CUI_Listview::OnDrop(IDataObject* data, uint16_t, gui::Point where, uint32_t*) {
  const ZT_Point point(GetPlatformWindow()->fromScreen(where));
  gui::Widget* receiver = receiverOfFiles(*this, data);
  uint32_t effect = gui::kDropNone;
  // The list is asked first, as in OnCanAcceptDrag, so the window gets files just where the list
  // refuses them.
  if (receiver && !CanDrop(data, point, &effect)) return handOverFiles(data, where, *receiver);
  const auto alive = Alive();
  Drop(data, point);
  if (!alive.expired()) TrackDropTargetItem(kNoItem);
}

// The list of the whole system: items as rows under a header, or as tiles. It is virtual, knowing only how many items
// there are and asking its owner for those in sight, until SetNonVirtual makes it keep them. Items count from 0.
//
// Changes mark what they affect and are painted from the event loop; DoPortUpdate paints them now. Listeners may delete
// the list. It deletes its sub-panes. Main thread only.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/messages/listener.h"
#include "framework/panes/view.h"
#include "framework/transfer/drag_source.h"
#include "framework/transfer/drag_target.h"
#include "interfaces/selection/selection.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/font.h"
#include "ui/list/list_header.h"
#include "ui/list/list_types.h"

class CSelection;
class CUI_Image;
class ZT_ToolTipAttachment;
struct IPixmap;

namespace gui {
class ScrollBarWidget;
}

class CUI_Listview : public ZT_View,
                     public ZT_M_Listener,
                     public ZT_M_Commander,
                     public ZT_M_Broadcaster,
                     public ZT_M_DragTarget,
                     public ZT_M_DragSource,
                     private gui::AccessibleRows {
 public:
  /// What DrawItem answers for an item that is out of sight.
  static constexpr int32_t kNotDrawn = INT32_MAX;

  /// Without a `selection` the list keeps one of its own; the owner of a given one adds and deletes its elements. With
  /// `focusTracking` the list looks focused while it has the keyboard, otherwise while it is the target.
  CUI_Listview(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, bool withHeader,
               ISelection* selection = nullptr, bool focusTracking = false,
               std::vector<gui::DataFormat> dragFormats = {});
  ~CUI_Listview() override;

  /// In place of the one that was given. It belongs to the next `SetItemCount`.
  void ReplaceSelection(ISelection* selection) { selection_ = selection; }

  // ---- Items

  void SetNonVirtual() { isVirtual_ = false; }
  int32_t GetItemCount() const { return count_; }
  /// For a virtual list whose owner keeps the selection. The scroll position stays as far as it can.
  void SetItemCount(int32_t count);
  /// Empty items, which are not sorted.
  bool InsertItems(int32_t at, int32_t count);
  /// These two answer where the item went, which a sorted list decides; kNoItem in a virtual list.
  int32_t InsertTextItem(const CXString& text, int32_t at);
  int32_t InsertDataItem(intptr_t data, int32_t at);
  bool GetItemText(int32_t index, CXString& text);
  void SetItemText(int32_t index, const CXString& text);
  intptr_t GetItemData(int32_t index) const;
  void SetItemData(int32_t index, intptr_t data);
  void DeleteItem(int32_t index);
  void DeleteAllItems(bool recalc = true);
  /// The owner of a virtual list has moved an item so that it now stands at `to`.
  void MoveItem(int32_t from, int32_t to);
  /// The same for the focus alone, and the place where a range begins. An item comes from `kNoItem`, or goes there.
  /// The arrow keys go on from where the focused item was, since the user means those that were beside it.
  void MoveFocusWith(int32_t from, int32_t to);
  /// Where the item at `index` is after such a move. One that has gone leaves its place to the next.
  static int32_t IndexAfterMove(int32_t index, int32_t from, int32_t to);
  /// The same for a place that goes along with no item. Whatever leaves it, the next one stands there.
  static int32_t PlaceAfterMove(int32_t place, int32_t from, int32_t to) {
    return IndexAfterMove(place, from == place ? kNoItem : from, to);
  }
  /// Any of the callbacks may be null.
  void SetItemInfoFuncs(tListTextFunc text, tListDrawFieldFunc drawField, tListDrawTileFunc drawTile,
                        tListColorFunc color, tListCompareFunc compare, tListHeaderFunc headerEvent, void* userData);
  /// Keeps the colour callback.
  void SetItemInfoFuncs(tListTextFunc text, tListDrawFieldFunc drawField = {}, tListDrawTileFunc drawTile = {},
                        tListCompareFunc compare = {}, tListHeaderFunc headerEvent = {}, void* userData = nullptr);
  /// Items with one of these values as their data are drawn in red.
  void SetItalicIDs(std::span<const int32_t> ids);

  // ---- Columns, counted from 1 except in InsertColumn. A row shows nothing until there is one.

  CUI_WindowListHeader* GetWindowListHeader() const { return header_; }
  int32_t GetColumnCount() const { return header_ ? header_->GetItemCount() : 0; }
  bool InsertColumn(int32_t index, const ZT_S_WindoListItemInfo& info);
  ZT_S_WindoListItemInfo GetColumnInfo(int32_t column) const;
  void SetColumnInfo(int32_t column, const ZT_S_WindoListItemInfo& info);
  void DeleteColumn(int32_t column);
  void DeleteAllColumns();
  /// For a `columnCount` of 0, adds a column that says so and shows no fields.
  void createDummyHeaderWithOneColumn(int32_t columnCount);
  int32_t WidthOfColumns(int32_t count) const;
  void SetSorted(bool sorted);
  void SortItems();
  /// For an owner that reverses the order: the focus stays on its item.
  void setSortDirection(int32_t direction);
  void NativeNotifyHeaderEvent(tHeaderEventKind kind, int32_t column);

  // ---- Selection

  void SetSingleSelect() { multipleSelection_ = false; }
  void SetIgnoreSpaceKey() { spaceSelects_ = false; }
  int32_t CountSelected() const;
  int32_t GetTheOnlySelectedItem() const;
  bool IsSelected(int32_t index) const;
  /// Start with kNoItem.
  bool GetNextSelect(int32_t& index) const;
  void SelectOne(int32_t index);
  void SetSelectItem(int32_t index, bool select);
  void SelectRange(int32_t a, int32_t b);
  /// Nothing is kept of more than a hundred selected items.
  void DeselectAll(int32_t keepFrom = kNoItem, int32_t keepTo = kNoItem);
  /// Tells no listener.
  void ExternalFastSelectAll(bool select);
  void BroadcastSelectionChanged() { Notify(kMessageType_Selection, kListMessage_SelectionChanged); }
  int32_t GetFocusedItem() const { return focused_; }
  void SetFocusedItem(int32_t index);
  /// Also where a range that is selected with Shift begins.
  void SetFocusAndAnchor(int32_t index) { SetFocusedItem(anchor_ = index); }

  // ---- Modes. New sizes count from the next SetViewMode.

  tListviewMode GetViewMode() const { return mode_; }
  /// Answers the mode it had.
  tListviewMode SetViewMode(tListviewMode mode, bool force = false);
  int32_t GetThumbnailSize(tListviewMode mode) const { return looks_[mode].thumbnailSize; }
  void SetThumbnailSize(tListviewMode mode, int32_t size) { looks_[mode].thumbnailSize = size; }
  int32_t GetThumbnailSpacing(tListviewMode mode) const { return looks_[mode].spacing; }
  void SetThumbnailSpacing(tListviewMode mode, int32_t spacing) { looks_[mode].spacing = spacing; }
  bool GetShowFrame(tListviewMode mode) const { return looks_[mode].showFrame; }
  void SetShowFrame(tListviewMode mode, bool show) { looks_[mode].showFrame = show; }
  ZT_RGBColor GetBackColor(tListviewMode mode) const { return looks_[mode].background.get(); }
  void SetBackColor(tListviewMode mode, const ThemedColor& color) { looks_[mode].background = color; }
  void SetMinItemHeight(int32_t height) { minItemHeight_ = height; }
  int32_t GetTextHeight() const { return textHeight_; }
  void SetTextHeight(int32_t height) { textHeight_ = height; }
  /// The row height that suits the trait's font; null stands for the small system font.
  static int32_t TextHeightFor(const ZT_TextTrait* trait);

  // ---- Geometry and scrolling. Only whole lines are shown, and the vertical scroll bar counts them.

  /// Also shows as much of the next line as there is room for. Scrolling still counts it as out of sight.
  void ShowPartialLine() { showsPartialLine_ = true; }
  /// The places that are painted: the visible items, and those of a partial line.
  int32_t GetDrawnItems() const { return visibleItems_ + (showsPartialLine_ ? perLine_ : 0); }
  int32_t GetFirstVisItem() const { return first_; }
  void SetFirstVisItem(int32_t index) { first_ = index; }
  int32_t GetVisItems() const { return visibleItems_; }
  int32_t GetItemsPerRowItem() const { return perLine_; }
  int32_t GetItemWidth() const { return itemWidth_; }
  int32_t GetItemHeight() const { return itemHeight_; }
  bool IsItemVisible(int32_t index) const { return index >= first_ && index - first_ < visibleItems_; }
  ZT_Rect GetContentBounds() const override;
  bool GetItemRect(int32_t index, ZT_Rect& rect, bool force = false) const;
  bool HitTest(const ZT_Point& point, int32_t* index) const;
  /// Snaps a proposed size to whole items, or to the edge of a column.
  bool OptimizeSize(ZT_Size& size) const;
  static int32_t GetBestWidthForPaletteWindow();
  void RecalcScrollBars();
  void VScrollTo(int32_t item, bool refresh);
  void SetCurrentVScrollValue();
  int32_t GetHScrollpos() const { return hScroll_; }
  int32_t GetHorzScrolledAmt() const override { return hScroll_; }
  void AssureFocusedItemIsVisible();
  /// Moves the lines on screen up by `dy`. What is uncovered is painted again, and added to `exposed`.
  void ScreenScrolling(int32_t dy, ZT_Region& exposed);
  static void ScrollWindowExLV(gui::Widget* window, int32_t dx, int32_t dy, const ZT_Rect& area, ZT_Region& exposed);

  // ---- Drawing

  /// Calls nest. A list whose drawing is off shows empty when it is painted.
  void EnableDrawing(bool enable, bool refresh = true);
  bool GetDrawing() const { return drawingDisabled_ == 0; }
  void setDenyOnDrawSelf(bool deny) { denyDrawing_ = deny; }
  /// Answers the previous setting.
  static bool Disable_DrawSelectedItems(bool disable) { return std::exchange(m_bDisableDrawSelectedItems, disable); }
  /// Has the places of these items painted again.
  void InvalItems(int32_t from, int32_t to);
  void InvalItem(int32_t index) { InvalItems(index, index); }
  void DrawSelectedItems();
  /// These draw at once, where `region` (null: everywhere) asks for it.
  void DrawItems(const ZT_Region* region, int32_t from, int32_t count);
  /// Answers the bottom of the item's line.
  int32_t DrawItem(const ZT_Region* region, int32_t index, bool eraseToEnd = true);
  void DrawAllItemsInRow(int32_t index);
  void DrawFocus(const ZT_Region* region = nullptr);
  void DrawFocus2WithCanvasPrep();
  /// Also for printing. `column` counts from 0.
  bool DrawSingleField(int32_t index, int32_t column, ZT_Rect& field, ZT_Canvas* canvas, int32_t scale, int32_t pass,
                       bool selected, bool forPrinting);
  /// For the tile callback: fits a picture into `area`, which becomes the place of the picture. A pixmap that exceeds
  /// the thumbnail size is itself scaled down.
  void RenderImage(IPixmap* pixmap, ZT_Rect& area, ZT_Canvas* canvas, int32_t scale = 1, bool eraseAround = true,
                   bool draw = true);
  void RenderImage(const CUI_Image& image, ZT_Rect& area, ZT_Canvas* canvas, int32_t scale = 1, bool eraseAround = true,
                   bool draw = true);

  // ---- Where the focus is

  bool FocusedItemIsInFirstRow() const { return focused_ < perLine_; }
  bool FocusedItemIsInLastRow() const { return focused_ >= count_ - perLine_; }
  bool FocusedItemIsTopOfScreen() const { return focused_ >= first_ && focused_ < first_ + perLine_; }
  bool FocusedItemIsBottomOfScreen() const {
    return FocusedItemIsInVisibleArea() && focused_ >= first_ + visibleItems_ - perLine_;
  }
  bool FocusedItemIsInFirstColumn() const { return focused_ % perLine_ == 0; }
  bool FocusedItemIsInLastColumn() const { return ItemIsInLastColumn(focused_); }
  bool FocusedItemIsAboveVisibleArea() const { return focused_ < first_; }
  bool FocusedItemIsBelowVisibleArea() const { return focused_ >= first_ + visibleItems_; }
  bool FocusedItemIsInVisibleArea() const { return IsItemVisible(focused_); }
  bool FocusedItemIsFirstItem() const { return focused_ == 0; }
  bool FocusedItemIsLastItem() const { return ItemIsLastItem(focused_); }
  bool ItemIsInLastColumn(int32_t index) const { return (index + 1) % perLine_ == 0; }
  bool ItemIsLastItem(int32_t index) const { return index + 1 == count_; }

  // ---- Tool tips, dragging and dropping

  void ShowToolTips(tListToolTipFunc text, void* data = nullptr);
  void InvalToolTipItem() { toolTipItem_ = kNoItem; }
  /// Whether the last drag out of a list ended with the button being let go.
  static bool ItemWasDropped() { return wasDropped_; }
  void TrackDropTargetItem(int32_t index);
  void AutoScroll(const ZT_Point& point);
  ZT_Rect GetUpperAutoScrollRect() const;
  ZT_Rect GetLowerAutoScrollRect() const;

  // ---- For subclasses. Points are in the list's window, and effects are gui::DropEffect bits.

  virtual bool isInMainRecordView() { return false; }
  /// The item that the user means with a click. Items may have moved since they were drawn.
  virtual bool FindClickedItem(const ZT_Point& point, int32_t* index) { return HitTest(point, index); }
  /// For a click with Shift: from the item at which the selection was begun to the clicked one.
  virtual void SelectClickedRange(int32_t begun, int32_t clicked) { SelectRange(begun, clicked); }
  virtual void OnGiveFeedback(uint32_t /*effect*/) {}
  virtual bool CanDrop(IDataObject*, const ZT_Point&, uint32_t* /*effect*/) { return false; }
  virtual void Drop(IDataObject*, const ZT_Point&) {}
  virtual bool HandleDeleteKey(bool /*control*/) { return false; }
  /// What a screen reader says for the item; its texts, unless the list draws it in another way.
  virtual CXString GetSpokenText(int32_t index);

  // ---- The bases

  void OnSetSize(const ZT_Size& size) override;
  bool WantsWheelScrolling() override { return hasVerticalBar_; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  void HandleMouseDown(ZT_Event& event, ZT_Point& point) override;
  void HandleMouseUp(ZT_Event& event) override;
  void OnDoubleClick(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void OnMouseOn(ZT_Point& point) override;
  bool DoContextMenu(const ZT_Point& point, bool fromKeyboard) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;
  bool OnCanAcceptDrag(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragLeave() override { TrackDropTargetItem(kNoItem); }
  void OnDrop(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;

  static inline bool m_bDisableDrawSelectedItems = false;

 protected:
  /// Whether the key goes to another item.
  static bool MovesFocus(uint16_t key, const ZT_Event& event);
  void OnDrawSelf(ZT_Region& region) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;
  bool NotifiesSuperviewsOfKeys() const override { return false; }
  bool TypeAhead(uint16_t key);

  /// The last plain click was on an item; it selected that item; the list had the focus before it.
  bool clicked_ = false;
  bool clickSelected_ = false;
  bool hadFocusAtMouseDown_ = false;
  /// Set it during a mouse-down to have the mouse-up toggle the focused item.
  bool deferredClick_ = false;
  /// Set it in the header callback to have no column marked.
  bool noActiveColumn_ = false;
  int32_t sortColumn_ = -1;

 private:
  struct Look {
    int32_t thumbnailSize = 0;
    int32_t spacing = 0;
    bool showFrame = true;
    ThemedColor background = gui::SystemColor::kWindow;
  };
  struct ItemColors;

  int32_t countAccessibleRows() override;
  gui::AccessibleRow accessibleRow(int32_t index) override;

  static gui::Font FontFor(const ZT_TextTrait* trait);
  const Look& look() const { return looks_[mode_]; }
  bool IsReport() const { return mode_ == kListviewMode_Report; }
  bool IsItemDrawn(int32_t index) const { return index >= first_ && index - first_ < GetDrawnItems(); }
  bool HasItem(int32_t index) const { return index >= 0 && index < count_; }
  tListItemRec* RecordAt(int32_t index) const;
  std::weak_ptr<gui::Widget> Alive() const { return GetPlatformWindow()->weak(); }
  /// False when a listener has deleted the list.
  bool Notify(ZT_MESSAGE_TYPE type, int32_t message);
  void InvalAll();

  int32_t InsertRecord(tListItemRec record, int32_t at);
  bool SortsBefore(const tListItemRec& a, const tListItemRec& b) const;
  void WidenOnlyColumnFor(const CXString& text);
  void OnColumnClicked(int32_t column);

  void SetSelected(int32_t index, bool select);
  void ClearSelection(int32_t keepFrom, int32_t keepTo);

  ZT_Rect PlaceOf(int32_t index) const;
  int32_t LineStartWithinLimits(int64_t item) const;
  void FitLines();
  void PlaceBarsAndHeader();
  void ShowFromItem(int32_t first);
  void OnVerticalScroll(const gui::Message& message);
  void OnHorizontalScroll(const gui::Message& message);
  int32_t SnappedToColumn(int32_t width) const;

  void SetHasFocus(bool focus);
  ItemColors ColorsOf(int32_t index) const;
  ZT_RGBColor SelectionFill(int32_t index) const;
  void DrawRow(int32_t index, const ZT_Rect& place);
  void DrawTile(int32_t index, const ZT_Rect& place, bool eraseToEnd);
  ZT_RGBColor TextColorOf(const tListItemRec* record, const tItemInfo& info, bool selected) const;
  void Fill(const ZT_Rect& area, const ZT_RGBColor& color);

  bool HandleKey(uint16_t key, const ZT_Event& event, bool extend, bool control);
  /// The focused item counts as still standing where it was before it moved.
  int32_t FocusAfterStep(int32_t distance) const;
  int32_t FocusAfter(uint16_t key) const;
  int32_t FocusAfterPageUp() const;
  int32_t FocusAfterPageDown() const;
  void MoveFocusByKey(int32_t index, bool extend, bool control);
  bool HandleSpaceKey(bool control);
  void ClickItem(int32_t index, const ZT_Event& event);
  void ToggleItem(int32_t index);
  void DragOrNarrowSelection(const ZT_Event& event);
  int32_t AutoScrollDepth() const;

  static inline bool wasDropped_ = false;

  std::vector<std::unique_ptr<tListItemRec>> records_;
  std::unordered_set<intptr_t> italicIDs_;
  int32_t count_ = 0;
  bool isVirtual_ = true;
  bool sorted_ = false;
  bool knownInOrder_ = true;

  CInterfacePtr<CSelection> ownSelection_;
  CInterfacePtr<ISelection> selection_;
  int32_t focused_ = kNoItem;
  /// Where the focused item was before it moved, while others are beside it now.
  std::optional<int32_t> leftPlace_;
  int32_t anchor_ = kNoItem;
  int32_t dropTargetItem_ = kNoItem;
  bool multipleSelection_ = true;
  bool spaceSelects_ = true;

  tListTextFunc textFunc_;
  tListDrawFieldFunc drawFieldFunc_;
  tListDrawTileFunc drawTileFunc_;
  tListColorFunc colorFunc_;
  tListCompareFunc compareFunc_;
  tListHeaderFunc headerFunc_;
  void* userData_ = nullptr;

  tListviewMode mode_ = kListviewMode_Report;
  std::array<Look, 3> looks_;
  int32_t textHeight_ = 1;
  int32_t minItemHeight_ = 1;
  int32_t itemHeight_ = 1;
  int32_t itemWidth_ = INT32_MAX;
  int32_t perLine_ = 1;
  int32_t visibleItems_ = 1;
  int32_t first_ = 0;
  int32_t hScroll_ = 0;
  bool showsPartialLine_ = false;

  CUI_WindowListHeader* header_ = nullptr;
  int32_t headerHeight_ = 0;
  bool dummyHeader_ = false;
  std::unique_ptr<gui::ScrollBarWidget> verticalBar_;
  std::unique_ptr<gui::ScrollBarWidget> horizontalBar_;
  bool hasVerticalBar_ = false;
  bool hasHorizontalBar_ = false;

  int32_t drawingDisabled_ = 0;
  bool denyDrawing_ = false;
  const bool focusTracking_;
  bool looksFocused_ = false;
  bool hadFocusBeforePress_ = false;
  bool handlingKey_ = false;
  CXString typedText_;
  double lastTypedAt_ = 0;

  tListToolTipFunc toolTipFunc_;
  void* toolTipData_ = nullptr;
  ZT_ToolTipAttachment* toolTipAttachment_ = nullptr;  // The pane deletes it, as an attachment.
  int32_t toolTipItem_ = kNoItem;
};

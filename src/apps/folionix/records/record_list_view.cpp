/*
 * Shows the rows of a collection that can change underneath the list. A row number counts only
 * together with a state number, and shownSelection_ holds the state the list is at. FollowRows
 * fetches the changes since then, takes focus and scroll position through them and stores the new
 * state, which is why it runs before keys and clicks are acted on. Drawing passes through
 * GetShownRecord, which notes which record was drawn where and when, and fills a cache with the
 * values read. Clicks are looked up in those notes, so that they reach the record the user saw
 * rather than the one that has its row by now.
 */
#include "apps/folionix/records/record_list_view.h"

#include <algorithm>
#include <array>

#include "apps/folionix/records/record_drawing.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/java_host.h"
#include "framework/graphics/canvas.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/port.h"
#include "platform/gui/typing_guard.h"
#include "services/values/row_history.h"

namespace {

constexpr int32_t kNarrowestColumn = 16;
constexpr int32_t kWidestColumn = 2000;
/// How long the user is about to click after he has moved the mouse.
constexpr std::chrono::milliseconds kPointingPause{500};
/// While it moves elsewhere, it may be on its way to a record. Longer than between two of its events.
constexpr std::chrono::milliseconds kPauseOnTheWay{100};
/// How long he goes on looking at that place.
constexpr std::chrono::seconds kAttention{5};

/// The place of a record in a collection that is in some state.
struct Place {
  int32_t row = kNoItem;
  uint64_t state = 0;
};

// IndexOf also hands back the state its row belongs to, from which rowAfter carries it on. Without
// a record, or with one that is not listed, the row stays kNoItem.
Place placeOf(const CCollectionData& data, const std::optional<tRecordRec>& record) {
  Place place;
  if (record) place.row = data.IndexOf(*record, &place.state).value_or(kNoItem);
  return place;
}

/// Where it is after changes that others have made meanwhile.
int32_t rowAfter(const RowChanges& changes, const Place& place) {
  // If the steps do not reach back to that state, the row cannot be traced. It then counts as
  // gone, rather than pointing at some other record.
  if (place.row == kNoItem || !changes.reachBackTo(place.state)) return kNoItem;
  // There is one step for each state, the latest last, so the difference of the states is the
  // number still to be applied: from state 10 to state 12, the last two. The minimum covers a
  // place looked up in a later state than the changes, where the unsigned difference would wrap
  // around instead of being 0.
  const auto later = std::span(changes.steps).last(changes.state - std::min(place.state, changes.state));
  const auto rows = followRows(std::array{RowRange{place.row, 1}}, later, changes.count);
  return rows.empty() ? kNoItem : rows.front().first;
}

}  // namespace

CRecordListView::CRecordListView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                 CCollectionData& data, ColumnHandler onColumnClicked)
    : CUI_Listview(superview, superCommander, info, true, data.GetSelection(), false, DragFormats()),
      data_(data),
      onColumnClicked_(std::move(onColumnClicked)),
      nothingFound_{moduleString(RecordText::kNothingFound), moduleString(RecordText::kNothingFoundAdvice)} {
  // Replaces the selection just given to the base class with one that knows the state of the rows.
  // FollowRows uses shownSelection_ without a check, so this goes before anything that may call
  // it.
  GoOn();
  ShowPartialLine();
  // Columns arrive here counted from 0, as DrawCell passes them to GetFieldInfo. The header counts
  // from 1, and OnColumnClicked takes that one off.
  const auto drawCell = [this](int32_t index, int32_t column, tListItemRec*, ZT_Rect& area, auto...) {
    DrawCell(index, column, area);
    return true;
  };
  SetItemInfoFuncs(
      nullptr, drawCell, [this](int32_t index, ZT_Rect& area, auto...) { DrawTile(index, area); }, nullptr,
      [this](tHeaderEventKind, int32_t column, void*) { OnColumnClicked(column); });
}

// ---- What is shown

void CRecordListView::SetViewFields(CViewFields view, tListviewMode mode) {
  // Has to precede DeleteAllColumns, as the header can no longer be asked afterwards. This way the
  // widths outlast a switch to thumbnails and back.
  columnWidths_ = GetColumnWidths();
  DeleteAllColumns();
  view_ = std::move(view);
  // Both belong to the old view: the cached values were read for its fields, and the noted places
  // for its layout.
  cache_.clear();
  drawn_.clear();

  const gui::Size tile = record_drawing::tileSize(view_);
  SetThumbnailSize(mode, tile.width);
  SetThumbnailSpacing(mode, view_.spacing);
  SetMinItemHeight(tile.height);
  SetTextHeight(record_drawing::rowHeight(view_));
  SetShowFrame(mode, view_.showFrame);
  SetBackColor(mode, view_.background);
  if (mode == kListviewMode_Report) BuildColumns();
  SetViewMode(mode, true);
  if (CountSelected() > 0) AssureFocusedItemIsVisible();
}

void CRecordListView::BuildColumns() {
  // Widths are matched by position alone, so they are of use only if there is one for each field.
  // Otherwise a column starts with the width that suits its field.
  const bool hasWidths = columnWidths_.size() == view_.fields.size();
  for (int32_t index = 0; index < view_.CountFields(); ++index) {
    const tViewFieldInfo& field = view_.fields[index];
    const int32_t width = hasWidths ? columnWidths_[index] : record_drawing::columnWidth(field);
    // A width of 5 becomes 16 and one of 5000 becomes 2000, so the value also fits into 16 bits.
    InsertColumn(index, {.title = field.displayName,
                         .format = field.isNumber() ? kHeaderFormat_Right : kHeaderFormat_Left,
                         .width = static_cast<int16_t>(std::clamp(width, kNarrowestColumn, kWidestColumn))});
    GetWindowListHeader()->SetEnablingState(index + 1, field.sortable);
  }
}

std::vector<int32_t> CRecordListView::GetColumnWidths() const {
  // Thumbnails have no columns, so the widths saved last stand in for them.
  if (GetColumnCount() == 0) return columnWidths_;
  std::vector<int32_t> widths;
  for (int32_t column = 1; column <= GetColumnCount(); ++column) {
    widths.push_back(GetWindowListHeader()->GetColumnWidth(column));
  }
  return widths;
}

void CRecordListView::SetColumnWidths(std::vector<int32_t> widths) {
  columnWidths_ = std::move(widths);
  // Without columns the widths just wait in columnWidths_ until BuildColumns reads them.
  if (GetColumnCount() == 0) return;
  DeleteAllColumns();
  BuildColumns();
}

// ---- Sorting

void CRecordListView::MarkSortColumn(const std::optional<GUID>& field, SortDirection direction) {
  const auto found = std::ranges::find_if(view_.fields, [&](const auto& each) { return field == each.uid; });
  // An empty field equals no uid, so the search runs to the end and the column is 0, which marks
  // none. A field at index 2 gives column 3.
  sortColumn_ = found == view_.fields.end() ? 0 : static_cast<int32_t>(found - view_.fields.begin()) + 1;
  GetWindowListHeader()->SetUnderlinedColumn(sortColumn_);
  GetWindowListHeader()->setSortDirection(static_cast<int32_t>(direction));
}

void CRecordListView::OnColumnClicked(int32_t column) {
  if (const tViewFieldInfo* field = view_.GetFieldInfo(column - 1)) onColumnClicked_(GUID(field->uid));
  // Compared after the handler has run, so that a MarkSortColumn called from there already counts.
  noActiveColumn_ = sortColumn_ != column;
}

// ---- Following the collection

void CRecordListView::GoOn() {
  shownSelection_ = makeObject<ShownSelection>(data_.GetSuperCollection());
  ReplaceSelection(shownSelection_);
}

// Both early returns come before count, focus, scroll position or stored state are touched, so
// that a later call can start again from the same state.
std::optional<RowChanges> CRecordListView::FollowRows() {
  auto changes = data_.GetRowChanges(shownSelection_->state);
  if (!changes) return std::nullopt;
  const bool isFollowed = changes->reachBackTo(shownSelection_->state);
  const int32_t before = GetItemCount() > 0 ? GetFirstVisItem() : kNoItem;
  int32_t top = before;
  std::optional<int32_t> focus;
  // The exchange makes the flag work once only. As it comes after the check for changes, a failed
  // fetch does not use it up. The focus is dropped instead of traced, and FollowSelection may then
  // put it on the first selected row.
  if (std::exchange(beginsAnew_, false)) {
    top = 0;
    focus = kNoItem;
  } else if (isFollowed) {
    // The steps build on one another, so focus and top pass through them in order.
    for (const RowStep step : changes->steps) {
      MoveFocusWith(step.from, step.to);
      top = PlaceAfterMove(top, step.from, step.to);
    }
  } else {  // Others have replaced the list.
    // With no steps to follow, the records drawn at the top and at the focus are looked up again
    // by what they are. A list that stood at its top stays there, and so does one whose top record
    // is gone.
    const Place first = top > 0 ? placeOf(data_, GetDrawnRecord(top)) : Place();
    const Place focused = placeOf(data_, GetDrawnRecord(GetFocusedItem()));
    // Fetched again after the look-ups, which may have been answered from a later state than the
    // first changes. Both rows are thus carried to the state that is stored below.
    changes = data_.GetRowChanges(shownSelection_->state);
    if (!changes) return std::nullopt;
    top = std::max(rowAfter(*changes, first), 0);
    focus = rowAfter(*changes, focused);
  }
  const bool hasMoved = std::exchange(shownSelection_->state, changes->state) != changes->state;
  // The count goes first, because the new focus and top may be rows that the list did not have
  // until now.
  if (changes->count != GetItemCount()) SetItemCount(changes->count);
  if (focus) SetFocusAndAnchor(*focus);
  // Whoever watches a list grow wants to see its beginning, but nobody aims at a record that slides away.
  const bool isWatched = std::chrono::steady_clock::now() - lastPointed_ < kAttention;
  if (before > 0 || (before == 0 && isWatched)) VScrollTo(top, true);
  // What is drawn from now on must not stand beside what was drawn before.
  if (hasMoved) DoRefresh();
  return changes;
}

bool CRecordListView::IsPointedAt() const {
  const auto now = std::chrono::steady_clock::now();
  // Movement over this list counts for longer than movement elsewhere: 300 ms after the last one
  // the answer is still yes for the former, and no for the latter.
  return now - lastPointed_ < kPointingPause || now - gui::timeOfMouseMove() < kPauseOnTheWay;
}

bool CRecordListView::HaveRowsMoved() const {
  // This only asks and leaves the stored state as it is, so the moves are still there for
  // FollowRows. If the collection gives no answer, the rows count as unmoved.
  const auto changes = data_.GetRowChanges(shownSelection_->state);
  return changes && changes->state != shownSelection_->state;
}

void CRecordListView::OnMouseOn(ZT_Point& point) {
  lastPointed_ = std::chrono::steady_clock::now();
  CUI_Listview::OnMouseOn(point);
}

bool CRecordListView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  // The focus is brought to its record's present row first, so that an arrow key starts from there
  // and not from the old row.
  FollowRows();
  auto* const window = CCollectionWindow::Containing(this);
  if (window && MovesFocus(key, event)) window->NoteLostResult();
  return CUI_Listview::OnKeyDown(key, event);
}

bool CRecordListView::FindClickedItem(const ZT_Point& point, int32_t* index) {
  if (!HitTest(point, index)) return false;
  // Notes are kept by distance from the first visible row: with row 40 at the top, a hit on row 43
  // looks up place 3 as it was when the button went down.
  const auto record = drawn_.find(*index - GetFirstVisItem(), gui::timeOfPress());
  // If nothing was noted there, the hit row itself is taken in the state shown. This has to be
  // settled before FollowRows, which overwrites that state and may scroll. A record that has left
  // the list since makes the click miss.
  const Place clicked = record ? placeOf(data_, record) : Place{*index, shownSelection_->state};
  const auto changes = FollowRows();
  *index = changes ? rowAfter(*changes, clicked) : kNoItem;
  return *index != kNoItem;
}

void CRecordListView::SelectClickedRange(int32_t begun, int32_t clicked) {
  const std::vector<tRecordRec> seen = drawn_.findAll(gui::timeOfPress());
  // While the rows in view still hold the records seen at the press, plain row numbers will do,
  // even for a range that begins out of view.
  if (seen == data_.GetRecordsAt(GetFirstVisItem(), static_cast<int32_t>(seen.size()))) {
    return SelectRange(begun, clicked);
  }
  // The list has changed since, and other records may stand between the two.
  const auto first = std::find(seen.begin(), seen.end(), data_.GetRecordAt(begun));
  const auto last = std::find(seen.begin(), seen.end(), data_.GetRecordAt(clicked));
  // If one end was not in view, nobody can tell which records the user meant in between, so just
  // the clicked one is selected.
  if (first == seen.end() || last == seen.end()) return SelectOne(clicked);
  // Either end may come first, and the end of a span is exclusive: places 5 and 2 give 2 up to 6,
  // which is four records.
  SelectRecords({std::min(first, last), std::max(first, last) + 1});
}

void CRecordListView::CatchUp(const RecordChanges& changes) {
  // Whole catalogs may have been replaced or repaired, which says nothing of single records.
  if (changes.manyTouched || changes.replaced) cache_.clear();
  for (const tRecordRec& record : changes.touched) cache_.forget(record);
  // These were read before the change and may hold old values.
  readAhead_.clear();
  // Taken before FollowRows, which may empty the list. An empty list keeps the earlier value, and
  // ScrollBack returns to it.
  if (GetItemCount() > 0) lastTop_ = GetFirstVisItem();
  const bool isInStep = FollowRows().has_value();
  // If the changes could not be followed, the list still gets the right length from the
  // collection.
  SetItemCount(isInStep ? GetItemCount() : data_.CountRecords());
  FollowSelection();
  // Whoever has rated it wants to hear the new rating.
  const auto focused = changes.touched.empty() ? std::nullopt : data_.GetRecordAt(GetFocusedItem());
  if (focused && std::ranges::count(changes.touched, *focused) > 0) gui::announceFocusedRow(*GetPlatformWindow());
}

/// The selection moves with its records, while the focus is only a position.
void CRecordListView::FollowSelection() {
  int32_t first = kNoItem;
  // A focus that is on a selected row stays. Otherwise it goes to the first selected row, provided
  // the list already reaches that far.
  if (!IsSelected(GetFocusedItem()) && GetNextSelect(first) && first < GetItemCount()) SetFocusAndAnchor(first);
}

void CRecordListView::SelectRecords(std::span<const tRecordRec> records) {
  ExternalFastSelectAll(false);
  data_.SelectRecords(records);
  ShowSelection();
}

void CRecordListView::ShowSelection() {
  // The order matters: the rows are brought up to date, the focus moves to the selection, the list
  // scrolls to the focus, and only then are others told.
  FollowRows();
  FollowSelection();
  AssureFocusedItemIsVisible();
  BroadcastSelectionChanged();
}

// ---- Drawing

std::optional<tRecordRec> CRecordListView::GetDrawnRecord(int32_t row) const {
  const int32_t place = row - GetFirstVisItem();
  return place < GetDrawnItems() ? drawn_.find(place) : std::nullopt;
}

/// Reads the others that will be drawn next as well, so that somebody's changes hold up the screen and not each record.
CInterfacePtr<IAssetTag> CRecordListView::ReadTag(int32_t index, const tRecordRec& record) {
  const std::vector<GUID> fields = view_.GetFieldUIDs();
  constexpr int32_t kMostTogether = 64;
  auto found = std::ranges::find(readAhead_, record, &tInfoItemRec::record);
  if (found == readAhead_.end()) {
    // The batch runs to the end of the rows in view, with 64 records at most. With 40 rows in view
    // from row 100 and a longer list, index 110 gives 140, so 29 more are read along with the
    // record. For a row below those in view the count would be negative, and only the record
    // itself is read.
    const int32_t end = std::min({GetFirstVisItem() + GetDrawnItems(), GetItemCount(), index + kMostTogether});
    std::vector<tRecordRec> together = data_.GetRecordsAt(index + 1, std::max(0, end - index - 1));
    std::erase_if(together, [this](const tRecordRec& next) { return cache_.find(next) != nullptr; });
    together.insert(together.begin(), record);
    readAhead_ = data_.GetItems(together, fields);
    found = std::ranges::find(readAhead_, record, &tInfoItemRec::record);
  }
  if (found == readAhead_.end()) return data_.GetAssetTag(record, fields);
  CInterfacePtr<IAssetTag> tag = std::move(found->tag);
  // Handed out once, as GetShownRecord puts its values into the cache next.
  readAhead_.erase(found);
  return tag;
}

const ShownRecord* CRecordListView::GetShownRecord(int32_t index, bool isDrawn) {
  const auto record = data_.GetRecordAt(index);
  if (!record) return nullptr;
  // Noted before the cache answers, since a click needs the place of a record whether or not it
  // had to be read.
  if (isDrawn) drawn_.note(index - GetFirstVisItem(), *record, std::chrono::steady_clock::now());
  if (const ShownRecord* known = cache_.find(*record)) return known;
  const tInfoItemRec item{*record, ReadTag(index, *record)};
  if (!item.tag) return nullptr;
  const gui::Port* port = GetCanvas()->GetPlatformPort();
  return &cache_.add(*record, readShownRecord(data_, item, view_, port ? port->scale() : 1));
}

void CRecordListView::DrawTile(int32_t index, const ZT_Rect& area) {
  const ShownRecord* record = GetShownRecord(index, true);
  if (!record) return;
  record_drawing::drawTile(*GetCanvas()->GetPlatformPort(), area, view_, *record, GetCanvas()->GetBackgroundColor());
}

void CRecordListView::DrawCell(int32_t index, int32_t column, const ZT_Rect& area) {
  // A row of the details comes here once per column. The first call reads the record, and the
  // others can take it from the cache.
  const ShownRecord* record = GetShownRecord(index, true);
  if (!record || !view_.GetFieldInfo(column)) return;
  record_drawing::drawCell(*GetCanvas()->GetPlatformPort(), area, view_, column, *record,
                           GetCanvas()->GetBackgroundColor());
}

void CRecordListView::OnDrawSelf(ZT_Region& region) {
  CUI_Listview::OnDrawSelf(region);
  // Ends the notes behind the last record, so that a click below it does not find one drawn there
  // earlier. With 12 records, row 10 at the top and room for 8, the end is at place 2.
  drawn_.noteEnd(std::min(GetItemCount() - GetFirstVisItem(), GetDrawnItems()), std::chrono::steady_clock::now());
  if (GetItemCount() > 0) return;
  const CCollectionWindow* window = CCollectionWindow::Containing(this);
  const Hint cutOff{moduleString(RecordText::kNoConnection), moduleString(RecordText::kNoConnectionAdvice)};
  const Hint empty{moduleString(RecordText::kEmptyCatalog), moduleString(RecordText::kEmptyCatalogAdvice)};
  // The lost connection is checked first, then whether the catalogs hold no records at all. Only
  // what remains is a search without result.
  const Hint& hint = window && window->IsCutOff() ? cutOff : data_.CountTotalRecords() == 0 ? empty : nothingFound_;
  record_drawing::drawHint(*GetCanvas()->GetPlatformPort(), GetContentBounds(), hint.title, hint.advice,
                           view_.background);
}

void CRecordListView::OnSetSize(const ZT_Size& size) {
  // Another size may arrange the tiles differently, so the noted places no longer match what is
  // seen.
  drawn_.clear();
  CUI_Listview::OnSetSize(size);
}

CXString CRecordListView::GetSpokenText(int32_t index) {
  CXString spoken;
  const ShownRecord* record = GetShownRecord(index);
  for (const ShownValue& value : record ? record->values : std::vector<ShownValue>()) {
    // The spoken form goes before the text, and values with neither are skipped along with their
    // comma: "A", "" and "B" give "A, B".
    const CXString& text = value.spoken.isEmpty() ? value.text : value.spoken;
    if (text.isEmpty()) continue;
    spoken += (spoken.isEmpty() ? u"" : u", ") + text;
  }
  return spoken;
}

// ---- Input

bool CRecordListView::HandleDeleteKey(bool control) {
  // These are the last two commands of the record menu, where kCmd_Clear has the title kDelete.
  DoMenuCommand(control ? kCmd_RemoveFromCollection : kCmd_Clear);
  return true;
}

bool CRecordListView::DoContextMenu(const ZT_Point& point, bool fromKeyboard) {
  // A command from the menu may close the window and destroy this view with it. Members are
  // touched afterwards only if the weak handle still finds the platform window.
  const auto alive = GetPlatformWindow()->weak();
  const bool done = CUI_Listview::DoContextMenu(point, fromKeyboard);
  if (!alive.expired()) extendedMenu_ = nullptr;
  return done;
}

ZT_Menu* CRecordListView::GetContextMenu(const ZT_Point&) {
  SwitchTarget(this);
  const CUI_MenuPtr menu = makeRecordMenu(data_);
  if (const auto* window = CCollectionWindow::Containing(this)) {
    const ContextMenuPlace place{.windowID = window->GetWindowID(), .isRecordList = true};
    // Kept in a member because it is needed after this method has returned, while the menu is
    // open. DoContextMenu lets go of it.
    extendedMenu_ = std::make_shared<ExtendedContextMenu>(*menu, place);
  }
  AttachContextMenu(menu->getZTMenu());
  return menu->getZTMenu();
}

// A list view's life, its items and their order.
#include "ui/list/list_view.h"

#include <algorithm>

#include "base/selection/selection.h"
#include "framework/graphics/font.h"
#include "platform/gui/scroll_bar_widget.h"

namespace {

constexpr int32_t kHeaderPadding = 8;
constexpr int32_t kRowPadding = 2;

}  // namespace

CUI_Listview::CUI_Listview(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                           bool withHeader, ISelection* selection, bool focusTracking,
                           std::vector<gui::DataFormat> dragFormats)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      ZT_M_DragSource(std::move(dragFormats)),
      selection_(selection),
      textHeight_(TextHeightFor(nullptr)),
      headerHeight_(withHeader ? gui::Font().lineHeight() + kHeaderPadding : 0),
      verticalBar_(std::make_unique<gui::ScrollBarWidget>(GetPlatformWindow(), gui::Orientation::kVertical)),
      horizontalBar_(std::make_unique<gui::ScrollBarWidget>(GetPlatformWindow(), gui::Orientation::kHorizontal)),
      focusTracking_(focusTracking) {
  // ownSelection_ also serves as a flag: inserting, deleting and moving adjust the selection's
  // elements only while it is set. A selection that was passed in is left for its owner to keep in
  // step.
  if (!selection) {
    ownSelection_ = makeObject<CSelection>();
    ownSelection_->init(0);
    selection_ = ownSelection_;
  }
  SetBindings(kZT_BindAllEdges);
  SetDestPane(this);
  // A header puts its window one pixel further right than it is told, until it is first moved.
  header_ = new CUI_WindowListHeader(this, {ZT_Point(-1, 0), ZT_Size(Width(), headerHeight_)});
  header_->AddListener(this);
  SetViewMode(kListviewMode_Report, true);
  gui::setAccessibleRows(*GetPlatformWindow(), this);

  // The lambda captures nothing because wasDropped_ is shared by all lists. The or-assignment
  // keeps a release that was once seen, whatever the later calls report.
  const auto noteRelease = [](uint16_t keyState) { wasDropped_ |= (keyState & gui::kLeftButton) == 0; };
  GetIDropSource()->SetCallBacks(noteRelease, [this](uint32_t effect) { OnGiveFeedback(effect); });
}

// The window is cut off from the list first, so that neither screen readers nor window messages
// reach it while it comes apart. The sub-panes go here rather than in a base destructor, because
// OnSubPaneRemoved would no longer be dispatched to this class there.
CUI_Listview::~CUI_Listview() {
  gui::setAccessibleRows(*GetPlatformWindow(), nullptr);
  GetPlatformWindow()->setHandler(nullptr);
  DeleteSubPanes();
}

void CUI_Listview::OnSubPaneRemoved(ZT_Pane* pane) {
  if (pane == header_) header_ = nullptr;
}

// ---- For screen readers

int32_t CUI_Listview::countAccessibleRows() { return std::clamp(count_ - first_, 0, GetDrawnItems()); }

gui::AccessibleRow CUI_Listview::accessibleRow(int32_t index) {
  const int32_t item = first_ + index;
  // Before an item is chosen, the frame of the keyboard lies around the first in sight.
  const bool focused = item == (focused_ == kNoItem ? first_ : focused_);
  return {item, GetSpokenText(item).release(), PlaceOf(item), IsSelected(item), focused};
}

// Without a text callback the loop ends after one pass with the record's own text, and it makes
// that pass even when there are no columns. Empty fields add no separator: "a", "" and "b" are
// spoken as "a, b".
CXString CUI_Listview::GetSpokenText(int32_t index) {
  CXString spoken;
  tListItemRec* record = RecordAt(index);
  for (int32_t column = 0; column < std::max(GetColumnCount(), 1); ++column) {
    CXString text = record && !textFunc_ ? record->text : CXString();
    if (textFunc_) textFunc_(index, column, record, text, nullptr, false, userData_);
    if (!spoken.isEmpty() && !text.isEmpty()) spoken += u", ";
    spoken += text;
    if (!textFunc_) break;
  }
  return spoken;
}

// The weak pointer is taken before the broadcast, because a listener may delete the list. After a
// false answer the caller must not touch any member.
bool CUI_Listview::Notify(ZT_MESSAGE_TYPE type, int32_t message) {
  const auto alive = Alive();
  BroadcastMessage(ZT_Message(this, type, message));
  return !alive.expired();
}

gui::Font CUI_Listview::FontFor(const ZT_TextTrait* trait) {
  if (!trait) return {};
  ZT_Font font;
  font.SetFromTextTrait(*trait);
  return font.GetWinFontObject();
}

int32_t CUI_Listview::TextHeightFor(const ZT_TextTrait* trait) { return FontFor(trait).lineHeight() + kRowPadding; }

void CUI_Listview::SetItemInfoFuncs(tListTextFunc text, tListDrawFieldFunc drawField, tListDrawTileFunc drawTile,
                                    tListColorFunc color, tListCompareFunc compare, tListHeaderFunc headerEvent,
                                    void* userData) {
  colorFunc_ = std::move(color);
  SetItemInfoFuncs(std::move(text), std::move(drawField), std::move(drawTile), std::move(compare),
                   std::move(headerEvent), userData);
}

void CUI_Listview::SetItemInfoFuncs(tListTextFunc text, tListDrawFieldFunc drawField, tListDrawTileFunc drawTile,
                                    tListCompareFunc compare, tListHeaderFunc headerEvent, void* userData) {
  textFunc_ = std::move(text);
  drawFieldFunc_ = std::move(drawField);
  drawTileFunc_ = std::move(drawTile);
  compareFunc_ = std::move(compare);
  headerFunc_ = std::move(headerEvent);
  userData_ = userData;
  // The new comparison may order the items differently. Nothing is sorted here; the next insertion
  // into a sorted list, or a call of SortItems, does it.
  knownInOrder_ = false;
}

void CUI_Listview::SetItalicIDs(std::span<const int32_t> ids) { italicIDs_ = {ids.begin(), ids.end()}; }

// ---- Single items

tListItemRec* CUI_Listview::RecordAt(int32_t index) const {
  // A virtual list holds no records, so every index gives null here, and that null is what the
  // callbacks receive.
  return index >= 0 && index < std::ssize(records_) ? records_[index].get() : nullptr;
}

// Fails without touching the text when there is no record, so in a virtual list it fails even if a
// text callback is set.
bool CUI_Listview::GetItemText(int32_t index, CXString& text) {
  tListItemRec* record = RecordAt(index);
  if (!record) return false;
  if (textFunc_) {
    textFunc_(index, 0, record, text, nullptr, false, userData_);
  } else {
    text = record->text;
  }
  return true;
}

void CUI_Listview::SetItemText(int32_t index, const CXString& text) {
  if (tListItemRec* record = RecordAt(index)) record->text = text;
  // A changed text may belong elsewhere in a sorted list. The item keeps its place until the next
  // sort.
  knownInOrder_ = false;
  InvalItem(index);
}

intptr_t CUI_Listview::GetItemData(int32_t index) const {
  const tListItemRec* record = RecordAt(index);
  return record ? record->data : 0;
}

void CUI_Listview::SetItemData(int32_t index, intptr_t data) {
  if (tListItemRec* record = RecordAt(index)) record->data = data;
}

// ---- Inserting, deleting and moving

int32_t CUI_Listview::InsertTextItem(const CXString& text, int32_t at) {
  if (isVirtual_) return kNoItem;
  WidenOnlyColumnFor(text);
  return InsertRecord({.text = text}, at);
}

int32_t CUI_Listview::InsertDataItem(intptr_t data, int32_t at) {
  return isVirtual_ ? kNoItem : InsertRecord({.text = {}, .data = data}, at);
}

int32_t CUI_Listview::InsertRecord(tListItemRec record, int32_t at) {
  at = std::clamp(at, 0, count_);
  if (sorted_) {
    // What an owner's comparison looks at may have changed behind the list's back.
    if (!knownInOrder_ || compareFunc_) SortItems();
    // The search needs records that are already in order. A new item goes behind its equals:
    // without a comparison callback, "b" put into "A", "B", "C" passes "A" and "B", stops at "C"
    // and gets index 2.
    const auto staysBefore = [&](const auto& other) { return !SortsBefore(record, *other); };
    at = static_cast<int32_t>(std::ranges::partition_point(records_, staysBefore) - records_.begin());
  }
  // The selection grows first, so that a failure leaves the records and the count as they were.
  if (ownSelection_ && FAILED(ownSelection_->addElems(1, at))) return kNoItem;
  records_.insert(records_.begin() + at, std::make_unique<tListItemRec>(std::move(record)));
  if (count_++ == 0) focused_ = first_ = 0;
  RecalcScrollBars();
  InvalItems(at, INT32_MAX);
  return at;
}

bool CUI_Listview::InsertItems(int32_t at, int32_t count) {
  // Checked by subtraction, since adding first could overflow.
  if (count < 0 || count > INT32_MAX - count_) return false;
  at = std::clamp(at, 0, count_);
  if (ownSelection_ && FAILED(ownSelection_->addElems(count, at))) return false;
  if (!isVirtual_) {
    // The new records are appended and then rotated into place. Two put at 1 among a b c d e turn
    // a b c d e x y into a x y b c d e.
    std::generate_n(std::back_inserter(records_), count, [] { return std::make_unique<tListItemRec>(); });
    std::rotate(records_.begin() + at, records_.end() - count, records_.end());
    knownInOrder_ = false;
  }
  // Keeps the focus and the top of the view on the same items: with the focus on 4, three items
  // put at 2 move it to 7. A focus of kNoItem is below any place and stays.
  if (count_ > 0) {
    if (focused_ >= at) focused_ += count;
    if (first_ >= at) first_ += count;
  } else {
    first_ = 0;
    if (count > 1) focused_ = 0;
  }
  count_ += count;
  RecalcScrollBars();
  InvalItems(at, INT32_MAX);
  return true;
}

void CUI_Listview::SetItemCount(int32_t count) {
  count_ = std::max(count, 0);
  // For a count of 0 both limits are -1, which is kNoItem.
  focused_ = std::min(focused_, count_ - 1);
  anchor_ = std::min(anchor_, count_ - 1);
  RecalcScrollBars();
  InvalAll();
}

void CUI_Listview::DeleteItem(int32_t index) {
  if (!HasItem(index)) return;
  // Read before the selection drops the element, after which the index would mean the next item.
  const bool wasSelected = IsSelected(index);
  if (focused_ >= count_ - 1) {
    focused_ = kNoItem;
  } else if (index < focused_) {
    --focused_;
  }
  if (ownSelection_) ownSelection_->deleteElem(index);
  if (RecordAt(index)) records_.erase(records_.begin() + index);
  if (first_ >= index && first_ > 0) --first_;
  --count_;
  if (GetDrawing()) RecalcScrollBars();
  InvalAll();
  // Comes last because a listener may delete the list.
  if (wasSelected) BroadcastSelectionChanged();
}

void CUI_Listview::DeleteAllItems(bool recalc) {
  const bool anyWasSelected = CountSelected() > 0;
  if (ownSelection_) ownSelection_->init(0);
  records_.clear();
  focused_ = anchor_ = kNoItem;
  count_ = first_ = 0;
  if (recalc) RecalcScrollBars();
  InvalAll();
  if (anyWasSelected) BroadcastSelectionChanged();
}

// The item is taken out first and put in afterwards, so `to` counts in the list without it. For a
// move from 2 to 5, item 4 becomes 3; for one from 5 to 2, item 3 becomes 4. If the item at
// `index` itself goes away, the number stays and means the next one.
int32_t CUI_Listview::IndexAfterMove(int32_t index, int32_t from, int32_t to) {
  if (index == kNoItem) return kNoItem;
  if (index == from && to != kNoItem) return to;
  if (from != kNoItem && from < index) --index;
  return to != kNoItem && to <= index ? index + 1 : index;
}

void CUI_Listview::MoveFocusWith(int32_t from, int32_t to) {
  // Worked out before focused_ changes below. A place left earlier is carried along instead of the
  // present focus.
  const int32_t place = PlaceAfterMove(leftPlace_.value_or(focused_), from, to);
  const bool hasGone = from == focused_ && to == kNoItem;
  const bool leaves = leftPlace_ || from == focused_;
  for (int32_t* index : {&focused_, &anchor_}) *index = IndexAfterMove(*index, from, to);
  // When the focused item returns, it pushes the tracked place down by one. Moved from 4 to 9 it
  // leaves place 4; moved back to 4 it makes that place 5, so being at place - 1 counts as back
  // too.
  const bool isBack = focused_ == place || focused_ == place - 1;
  leftPlace_ = leaves && !hasGone && !isBack ? std::optional(place) : std::nullopt;
}

void CUI_Listview::MoveItem(int32_t from, int32_t to) {
  MoveFocusWith(from, to);
  if (ownSelection_) ownSelection_->moveElem(from, to);

  const auto [low, high] = std::minmax(from, to);
  if (high < first_ || low >= first_ + visibleItems_) return;
  // Keeps the same item at the top. With first_ at 10, a move from 3 to 12 brings the top item to
  // 9, and one from 12 to 3 brings it to 11. With several items in a line, a shift by one would
  // put first_ off the start of its line.
  if (perLine_ == 1) {
    if (from < first_) --first_;
    if (to < first_) ++first_;
    SetCurrentVScrollValue();
  }
  InvalAll();
}

// ---- Order

bool CUI_Listview::SortsBefore(const tListItemRec& a, const tListItemRec& b) const {
  // Equal items come before each other in neither direction, as the standard sorting functions
  // require. An owner's comparison must be just as consistent.
  return (compareFunc_ ? compareFunc_(a, b) : a.text.compareTo(b.text, kCompareIgnoreCase)) < 0;
}

void CUI_Listview::SetSorted(bool sorted) {
  sorted_ = sorted;
  // Does nothing when sorting has just been turned off, so the items stay in their last order.
  SortItems();
  if (header_) header_->SetSortingHeaderMode(sorted);
}

void CUI_Listview::SortItems() {
  if (!sorted_) return;
  knownInOrder_ = true;
  const auto before = [this](const auto& a, const auto& b) { return SortsBefore(*a, *b); };
  // Spares the selection and the painting when nothing would move. A virtual list always leaves
  // here, as it has no records.
  if (std::ranges::is_sorted(records_, before)) return;

  // The selection knows only indexes, so the selected items are remembered by the addresses of
  // their records. Sorting moves the owning pointers and not the records, so the addresses stay
  // valid.
  std::unordered_set<const tListItemRec*> selected;
  for (int32_t index = kNoItem; GetNextSelect(index);) selected.insert(RecordAt(index));
  std::ranges::stable_sort(records_, before);
  // Each index is written, selected or not, to clear what the old order left. No listener is told,
  // since the same items are selected as before.
  for (int32_t index = 0; index < std::ssize(records_); ++index) {
    selection_->setSelection(selected.contains(RecordAt(index)), index, 1);
  }
  InvalAll();
}

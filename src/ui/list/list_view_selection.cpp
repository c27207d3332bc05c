// A list view's selection and focus. Whatever the number of items, only those in sight are visited one by one.
#include "ui/list/list_view.h"

namespace {

// Above this number the whole selection is dropped at once instead of item by item.
constexpr int32_t kMostDeselectedOneByOne = 100;

}  // namespace

// A failure gives -1, which tests for "not 0" take as a selection and tests for "more than 1" do
// not.
int32_t CUI_Listview::CountSelected() const {
  int32_t count = 0;
  return SUCCEEDED(selection_->countSelected(&count)) ? count : -1;
}

int32_t CUI_Listview::GetTheOnlySelectedItem() const {
  int32_t index = kNoItem;
  return CountSelected() == 1 && GetNextSelect(index) ? index : kNoItem;
}

bool CUI_Listview::IsSelected(int32_t index) const {
  bool selected = false;
  return SUCCEEDED(selection_->isSelected(index, &selected)) && selected;
}

// Looks onward from the index passed in and overwrites it with the one found. Start with kNoItem
// to get the first.
bool CUI_Listview::GetNextSelect(int32_t& index) const {
  bool found = false;
  return SUCCEEDED(selection_->getNextSelect(&index, &found)) && found;
}

void CUI_Listview::SetFocusedItem(int32_t index) {
  // Without a focused item, the first place may show the focus.
  InvalItem(focused_ == kNoItem ? first_ : focused_);
  focused_ = index;
  leftPlace_.reset();
  InvalItem(index);
  gui::announceFocusedRow(*GetPlatformWindow());
}

// Tells nobody and leaves the anchor alone, so the caller has to broadcast the change. Negative
// indexes such as kNoItem are ignored.
void CUI_Listview::SetSelected(int32_t index, bool select) {
  if (index < 0) return;
  selection_->setSelection(select, index, 1);
  if (m_bDisableDrawSelectedItems) return;
  InvalItem(index);
  // A focused tile looks different while others are selected with it.
  if (!IsReport()) InvalItem(focused_);
}

void CUI_Listview::ClearSelection(int32_t keepFrom, int32_t keepTo) {
  // This also drops the range to be kept, so callers that need the range must select it
  // afterwards, as SelectOne and SelectRange do.
  if (CountSelected() > kMostDeselectedOneByOne) return ExternalFastSelectAll(false);
  for (int32_t index = kNoItem; GetNextSelect(index);) {
    if (index >= keepFrom && index <= keepTo) continue;
    SetSelected(index, false);
    InvalItem(index);
  }
}

void CUI_Listview::ExternalFastSelectAll(bool select) {
  selection_->selectAll(select);
  InvalAll();
}

void CUI_Listview::DeselectAll(int32_t keepFrom, int32_t keepTo) {
  ClearSelection(keepFrom, keepTo);
  BroadcastSelectionChanged();
}

void CUI_Listview::SetSelectItem(int32_t index, bool select) {
  const auto alive = Alive();
  if (!multipleSelection_) DeselectAll();
  // DeselectAll has sent a message, and a listener may have closed the list.
  if (alive.expired()) return;
  SetSelected(index, select);
  // Set on deselecting too, so the next Shift click starts its range from the item last toggled.
  anchor_ = index;
  BroadcastSelectionChanged();
}

void CUI_Listview::SelectOne(int32_t index) {
  ClearSelection(index, index);
  SetFocusedItem(index);
  SetSelectItem(index, true);
}

// Takes the ends in either order and cuts them to the list: with 10 items, 12 and 7 select the
// three from 7 to 9. In an empty list `to` is -1 and nothing is selected. The anchor stays, so the
// range can be drawn anew from it.
void CUI_Listview::SelectRange(int32_t a, int32_t b) {
  const int32_t from = std::max(std::min(a, b), 0);
  const int32_t to = std::min(std::max(a, b), count_ - 1);
  ClearSelection(from, to);
  if (from <= to) selection_->setSelection(true, from, to - from + 1);
  InvalItems(from, to);
  BroadcastSelectionChanged();
}

void CUI_Listview::SetHasFocus(bool focus) {
  if (std::exchange(looksFocused_, focus) != focus) DrawSelectedItems();
}

// With focusTracking_ set, becoming or ceasing to be the target does not change how the focus
// looks.
void CUI_Listview::SetTargetSelf() {
  GetPlatformWindow()->setFocus();
  if (!focusTracking_) SetHasFocus(true);
}

void CUI_Listview::StopBeingTargetSelf() {
  if (!focusTracking_) SetHasFocus(false);
}

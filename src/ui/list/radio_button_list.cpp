/*
 * Keeps one chosen row in a single-selection list and shows it with its own button image. The
 * choice is held as an index from 0, while the public calls number items from 1 and use 0 for
 * none. Selecting a row makes it the choice, and removals shift the index so that it stays with
 * its item.
 */
#include "ui/list/radio_button_list.h"

CUI_RadiobuttonList::CUI_RadiobuttonList(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info)
    : CUI_ChoiceList(superview, superCommander, info) {
  GetListview()->SetSingleSelect();
}

void CUI_RadiobuttonList::InsertItem_Unicode(const CXString& text, int16_t position) {
  GetListview()->InsertTextItem(text, position);
}

CXString CUI_RadiobuttonList::GetText_Unicode() const {
  CXString text;
  GetListview()->GetItemText(chosen_, text);
  return text;
}

void CUI_RadiobuttonList::RemoveItem(int16_t item) {
  const int32_t index = item - 1;
  if (index < 0) return;
  if (index == chosen_) {
    chosen_ = kNoItem;
  } else if (index < chosen_) {
    // With the third row chosen, removing item 2 takes chosen_ from 2 to 1. Rows after the chosen
    // one do not matter.
    --chosen_;
  }
  GetListview()->DeleteItem(index);
}

void CUI_RadiobuttonList::RemoveAllItems() {
  chosen_ = kNoItem;
  GetListview()->DeleteAllItems();
}

void CUI_RadiobuttonList::SetControlVal(int16_t item) {
  CUI_Listview& list = *GetListview();
  chosen_ = std::max(item - 1, kNoItem);
  list.DoRefresh();
  if (chosen_ == kNoItem) return list.DeselectAll();
  list.SetFocusedItem(chosen_);
  list.AssureFocusedItemIsVisible();
  list.SelectOne(chosen_);
}

const char16_t* CUI_RadiobuttonList::StateImageOf(int32_t index) const {
  return index == chosen_ ? u"W_RadioButton_On.png" : u"W_RadioButton_Off.png";
}

void CUI_RadiobuttonList::toggleStateOnSelection() {
  // With nothing selected, the former choice stays.
  if (int32_t index = kNoItem; GetListview()->GetNextSelect(index)) chosen_ = index;
  GetListview()->DoRefresh();
}

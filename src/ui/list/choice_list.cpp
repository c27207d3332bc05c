#include "ui/list/choice_list.h"

namespace {

constexpr int16_t kImageColumnWidth = 16;
constexpr int32_t kTextColumn = 2;
/// For the image column and a scroll bar, with some to spare.
constexpr int32_t kRoomBesideText = 46;

}  // namespace

CUI_ChoiceList::CUI_ChoiceList(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info)
    : CUI_ListControl(superview, superCommander, info, false) {
  CUI_Listview& list = *GetListview();
  list.InsertColumn(0, {.width = kImageColumnWidth});
  list.InsertColumn(1, {.width = TextColumnWidth()});
  list.SetNonVirtual();
  list.SetIgnoreSpaceKey();
  list.SetItemInfoFuncs(nullptr, [this](int32_t index, int32_t column, tListItemRec*, ZT_Rect& field, auto...) {
    return column == 0 && drawTextItem(index, field);
  });
  list.AddListener(this);
}

int16_t CUI_ChoiceList::TextColumnWidth() const {
  return static_cast<int16_t>(std::max(GetListview()->GetContentBounds().Width() - kRoomBesideText, 0));
}

int32_t CUI_ChoiceList::HeightForRows(const ZT_TextTrait* trait, int32_t rows) {
  return rows * CUI_Listview::TextHeightFor(trait) + 2 * kInset;
}

void CUI_ChoiceList::AttachTextTrait(ZT_TextTrait* trait) {
  CUI_Listview& list = *GetListview();
  list.AttachTextTrait(trait);
  list.SetTextHeight(CUI_Listview::TextHeightFor(trait));
  list.SetViewMode(list.GetViewMode(), true);
}

void CUI_ChoiceList::OnSetSize(const ZT_Size& size) {
  CUI_ListControl::OnSetSize(size);
  ZT_S_WindoListItemInfo column = GetListview()->GetColumnInfo(kTextColumn);
  column.width = TextColumnWidth();
  GetListview()->SetColumnInfo(kTextColumn, column);
}

void CUI_ChoiceList::SetReadOnly(bool readOnly) { AdaptColorToReadOnly(std::exchange(readOnly_, readOnly), readOnly); }

int16_t CUI_ChoiceList::FindItem_Unicode(const CXString& text) const {
  for (int16_t index = 0; index < CountItems(); ++index) {
    if (CXString each; GetListview()->GetItemText(index, each) && each == text) return index + 1;
  }
  return kNotFound;
}

int16_t CUI_ChoiceList::FindItemByData(intptr_t data) const {
  for (int16_t index = 0; index < CountItems(); ++index) {
    if (GetListview()->GetItemData(index) == data) return index + 1;
  }
  return kNotFound;
}

bool CUI_ChoiceList::drawTextItem(int32_t index, const ZT_Rect& field) {
  const char16_t* name = StateImageOf(index);
  if (!name) return false;
  const auto [entry, isNew] = images_.try_emplace(name);
  if (isNew) entry->second.initialize(name, baseLibraryModule());
  entry->second.DrawCentered(GetListview()->GetCanvas(), field);
  return true;
}

bool CUI_ChoiceList::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key != gui::kKeySpace || !IsEnabled() || readOnly_) return CUI_ListControl::OnKeyDown(key, event);
  toggleStateOnSelection();
  return true;
}

void CUI_ChoiceList::ListenForMessage(ZT_Message& message) {
  if (message.GetSender() != GetListview() || message.GetType() != kMessageType_ListMouseDown) return;
  if (!readOnly_) toggleStateOnSelection();
}

void CUI_ChoiceList::SetTargetSelf() {
  // The list hands the target up while it is being deleted.
  if (!GetListview()) return;
  if (CountItems() > 0 && GetListview()->CountSelected() == 0) GetListview()->SelectOne(0);
  CUI_ListControl::SetTargetSelf();
}

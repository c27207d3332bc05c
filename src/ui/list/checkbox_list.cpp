#include "ui/list/checkbox_list.h"

#include "framework/commander/commands.h"
#include "framework/menus/menu_enabler.h"

void CUI_CheckboxList::InsertItem_Unicode(const CXString& text, int16_t position) {
  if (position < 0 || position > std::ssize(states_)) return;
  const int32_t index = GetListview()->InsertTextItem(text, position);
  if (index != kNoItem) states_.emplace(states_.begin() + std::min<ptrdiff_t>(index, std::ssize(states_)));
}

void CUI_CheckboxList::RemoveItem(int16_t item) {
  if (!HasState(item - 1)) return;
  states_.erase(states_.begin() + item - 1);
  GetListview()->DeleteItem(item - 1);
}

void CUI_CheckboxList::RemoveAllItems() {
  states_.clear();
  GetListview()->DeleteAllItems();
}

int16_t CUI_CheckboxList::SetItemControlVal(int16_t item, int16_t value) {
  if (!HasState(item - 1)) return kOff;
  GetListview()->InvalItem(item - 1);
  return std::exchange(states_[item - 1].value, value);
}

void CUI_CheckboxList::SetItemControlMax(int16_t item, int16_t highest) {
  if (!HasState(item - 1)) return;
  states_[item - 1].highest = highest;
  SetItemControlVal(item, std::min(GetItemControlVal(item), highest));
}

const char16_t* CUI_CheckboxList::StateImageOf(int32_t index) const {
  if (!HasState(index)) return nullptr;
  switch (states_[index].value) {
    case kOff:
      return u"W_CheckBox_Off.png";
    case kOn:
      return u"W_CheckBox_On.png";
    case kMixed:
      return u"W_CheckBox_Mixed.png";
    default:
      return nullptr;
  }
}

void CUI_CheckboxList::toggleStateOnSelection() {
  std::vector<tCheckBoxState*> selected;
  for (int32_t index = kNoItem; GetListview()->GetNextSelect(index) && HasState(index);) {
    selected.push_back(&states_[index]);
  }
  if (selected.empty()) return;

  const bool allMayBeMixed = std::ranges::all_of(selected, [](const auto* state) { return state->highest == kMixed; });
  auto value = static_cast<int16_t>((selected.front()->value + 1) % (kMixed + 1));
  if (value == kMixed && !allMayBeMixed) value = kOff;
  for (tCheckBoxState* state : selected) state->value = value;
  GetListview()->DoRefresh();
}

void CUI_CheckboxList::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command != kCmd_SelectAll && command != kCmd_SelectNone) {
    return CUI_ChoiceList::UpdateMenuStatus(command, enabler);
  }
  const int32_t selected = GetListview()->CountSelected();
  if (command == kCmd_SelectAll ? selected < CountItems() : selected > 0) {
    enabler->EnableMenuCommand(command);
  } else {
    enabler->DisableMenuCommand(command);
  }
}

int16_t CUI_CheckboxList::DoMenuCommand(int32_t command) {
  if (command == kCmd_SelectAll) {
    GetListview()->ExternalFastSelectAll(true);
  } else if (command == kCmd_SelectNone) {
    GetListview()->DeselectAll();
  } else {
    return CUI_ChoiceList::DoMenuCommand(command);
  }
  return kCommandHandled;
}

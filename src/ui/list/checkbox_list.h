// A list of check boxes; see CUI_ChoiceList. Calls about an item that does not exist do nothing.
#pragma once

#include "ui/list/choice_list.h"

class CUI_CheckboxList : public CUI_ChoiceList {
 public:
  static constexpr int16_t kOff = 0;
  static constexpr int16_t kOn = 1;
  static constexpr int16_t kMixed = 2;
  static constexpr int32_t kCmd_SelectNone = 55;

  CUI_CheckboxList(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info)
      : CUI_ChoiceList(superview, superCommander, info) {}

  static int32_t CalcHeightForCheckboxes(const ZT_TextTrait* trait, int32_t rows) { return HeightForRows(trait, rows); }
  void InsertItem_Unicode(const CXString& text, int16_t position) override;
  bool GetItemText(int16_t item, CXString& text) const { return GetListview()->GetItemText(item - 1, text); }
  void RemoveItem(int16_t item);
  void RemoveAllItems();
  /// Answers the value it had.
  int16_t SetItemControlVal(int16_t item, int16_t value);
  int16_t GetItemControlVal(int16_t item) const { return HasState(item - 1) ? states_[item - 1].value : kOff; }
  /// With kMixed, clicks go through three states.
  void SetItemControlMax(int16_t item, int16_t highest);

  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  int16_t DoMenuCommand(int32_t command) override;

 protected:
  const char16_t* StateImageOf(int32_t index) const override;
  void toggleStateOnSelection() override;

 private:
  struct tCheckBoxState {
    int16_t value = kOff;
    int16_t highest = kOn;
  };

  bool HasState(int32_t index) const { return index >= 0 && index < std::ssize(states_); }

  std::vector<tCheckBoxState> states_;
};

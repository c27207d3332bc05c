// A list of radio buttons, of which one at most is chosen; see CUI_ChoiceList.
#pragma once

#include "ui/list/choice_list.h"

class CUI_RadiobuttonList : public CUI_ChoiceList {
 public:
  CUI_RadiobuttonList(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info);

  static int32_t CalcHeightForRadionButtons(const ZT_TextTrait* trait, int32_t rows) {
    return HeightForRows(trait, rows);
  }
  /// The chosen position stays what it was.
  void InsertItem_Unicode(const CXString& text, int16_t position) override;
  bool GetItemText(int16_t index, CXString& text) const { return GetListview()->GetItemText(index, text); }
  /// Of the chosen item.
  CXString GetText_Unicode() const;
  void RemoveItem(int16_t item);
  void RemoveAllItems();
  /// 0 is no item.
  void SetControlVal(int16_t item);
  int16_t GetControlVal() const { return static_cast<int16_t>(chosen_ + 1); }

 protected:
  const char16_t* StateImageOf(int32_t index) const override;
  void toggleStateOnSelection() override;

 private:
  int32_t chosen_ = kNoItem;
};

// One of the four pop-ups of a condition row. It hands drops to its row, and draws the entries of label and rating
// fields as colours and stars. Main thread only.
#pragma once

#include <vector>

#include "framework/controls/combo_popup_menu.h"
#include "interfaces/fields/built_in_fields.h"

class CFindCondition;
class ZT_Window;

class CFindComboBox final : public ZT_ComboPopupMenu {
 public:
  CFindComboBox(ZT_Window& window, CFindCondition& row, const ZT_Rect& frame);

  void SetEntries(const std::vector<CXString>& texts, tComboPopupStyle style = kComboPopup_List);
  /// The entries of a string-list field with that interpretation.
  void SetListEntries(const std::vector<CXString>& texts, ValueInterpretation interpretation);
  int32_t GetIndex() const { return GetControlVal() - 1; }
  void SetIndex(ptrdiff_t index) { SetControlVal(static_cast<int16_t>(index + 1), false); }

  gui::Result On_WM_DRAWITEM(const gui::Message& message) override;
  bool OnCanAcceptDrag(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDrop(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;

 private:
  CFindCondition& row_;
  bool drawsStars_ = false;
};

// What the lists of check boxes and of radio buttons share: a state image before each text, which a click or the space
// key changes. An `item` counts from 1, a `position` or an `index` from 0. Main thread only.
#pragma once

#include <map>

#include "ui/images/image.h"
#include "ui/list/list_control.h"

class CUI_ChoiceList : public CUI_ListControl, public ZT_M_Listener {
 public:
  static constexpr int16_t kNotFound = -1;

  void SetReadOnly(bool readOnly);
  int16_t CountItems() const { return static_cast<int16_t>(GetListview()->GetItemCount()); }
  void AppendItem_Unicode(const CXString& text) { InsertItem_Unicode(text, CountItems()); }
  virtual void InsertItem_Unicode(const CXString& text, int16_t position) = 0;
  void SetItemData(int16_t item, intptr_t data) { GetListview()->SetItemData(item - 1, data); }
  intptr_t GetItemData(int16_t item) const { return GetListview()->GetItemData(item - 1); }
  int16_t FindItem_Unicode(const CXString& text) const;
  int16_t FindItemByData(intptr_t data) const;
  bool drawTextItem(int32_t index, const ZT_Rect& field);

  void AttachTextTrait(ZT_TextTrait* trait) override;
  void OnSetSize(const ZT_Size& size) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;

 protected:
  CUI_ChoiceList(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info);

  static int32_t HeightForRows(const ZT_TextTrait* trait, int32_t rows);
  /// The file name, or null for no image.
  virtual const char16_t* StateImageOf(int32_t index) const = 0;
  virtual void toggleStateOnSelection() = 0;
  void SetTargetSelf() override;

 private:
  int16_t TextColumnWidth() const;

  std::map<std::u16string_view, CUI_Image> images_;
  bool readOnly_ = false;
};

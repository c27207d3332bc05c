// A drop-down list, with or without a text field, whose entries are managed directly. Entries count from 1 and indexes
// from 0; numbers outside the list are ignored. The value is the chosen entry, or 0. Main thread only.
#pragma once

#include "framework/controls/platform_control.h"
#include "framework/transfer/drag_target.h"

namespace gui {
class ComboWidget;
}

enum tComboPopupStyle : int32_t {
  kComboPopup_Default = 0,
  kComboPopup_List = 1,
  kComboPopup_Editable = 2,
  kComboPopup_OwnerDrawn = 3,  ///< Each entry is drawn by On_WM_DRAWITEM.
};

inline constexpr int32_t kComboMessage_BecameTarget = -103;
inline constexpr int32_t kComboMessage_StoppedBeingTarget = -104;
/// As kMessageType_Control for a choice, as kMessageType_TextEdit for typing.
inline constexpr int32_t kComboMessage_Changed = -105;

class ZT_ComboPopupMenu : public ZT_PlatformControl, public ZT_M_DragTarget {
 public:
  static constexpr int16_t kNotFound = -1;

  ZT_ComboPopupMenu(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                    tComboPopupStyle style, bool sorted = false, bool dropTarget = false, ZT_Menu* menu = nullptr);

  // ---- Entries
  int16_t CountItemsInMenu() const;
  void AppendMenuItem(const std::string& text) { AppendMenuItem_Unicode(text); }
  void AppendMenuItem_Unicode(const CXString& text, int32_t = 0);
  void InsertMenuItemA(const std::string& text, int16_t index) { InsertMenuItem_Unicode(text, index); }
  /// Index -1 appends.
  void InsertMenuItem_Unicode(const CXString& text, int16_t index);
  /// A separator counts as an entry with an empty text, which cannot be chosen.
  void AppendSeparator() { InsertSeparator(CountItemsInMenu()); }
  void InsertSeparator(int16_t index);
  void RemoveMenuItem(int16_t entry);
  void RemoveAllMenuItems();
  /// Copies the menu's items in place of all entries.
  void AttachMenu(ZT_Menu* menu);
  std::string GetMenuItemText(int16_t entry) const { return GetMenuItemText_Unicode(entry).toUtf8(); }
  CXString GetMenuItemText_Unicode(int16_t entry) const;
  void SetMenuItemText(int16_t entry, const std::string& text) { SetMenuItemText_Unicode(entry, text); }
  void SetMenuItemText_Unicode(int16_t entry, const CXString& text);
  /// Without regard to case.
  int16_t FindMenuItem(const std::string& text) const { return FindMenuItem_Unicode(text); }
  int16_t FindMenuItem_Unicode(const CXString& text) const;
  virtual intptr_t GetItemData(int16_t entry);
  virtual void SetItemData(int16_t entry, intptr_t data);
  /// Affects later appends only. Answers the previous setting.
  bool SetSorted(bool sorted) { return std::exchange(sorted_, sorted); }
  tComboPopupStyle GetStyle() const { return style_; }
  /// A change empties the list.
  virtual void SetStyle(tComboPopupStyle style);

  // ---- The value and the text
  int16_t GetControlVal() const override { return static_cast<int16_t>(value_); }
  void SetControlVal(int16_t value, bool broadcast = true) override;
  std::string GetText() const { return GetText_Unicode().toUtf8(); }
  CXString GetText_Unicode() const;
  /// Without a text field, chooses the entry with that text if there is one. Tells nobody.
  virtual void SetText(const std::string& text, bool = false) { SetText_Unicode(text, false); }
  virtual void SetText_Unicode(const CXString& text, bool = false);
  virtual void AddCharacter(uint16_t /*code*/, int32_t /*keyData*/) {}
  void SelectEditAll();
  void UpdateEditPart(bool = true, char = 0) { DoRefresh(); }
  /// The list always waits for the final choice before it broadcasts.
  void ReactOn_CBN_SELENDOK() {}
  bool InMouseDown() const { return inMouseDown_; }

  // ---- As a pane
  virtual void SetMaxSize(const ZT_Size& size) { maxSize_ = size; }
  ZT_Size GetMinSize() override { return {40, Height()}; }
  ZT_Size GetMaxSize() override;
  void SetFocus(bool focus) override;
  void AttachTextTrait(ZT_TextTrait* trait) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  /// With a source, the message's notification is kSelectionChanged for a choice or kValueChanged for typing.
  gui::Result On_WM_COMMAND(const gui::Message& message) override;

  // ---- As a commander and a drop target
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnCanAcceptDrag(IDataObject*, uint16_t, gui::Point, uint32_t*) override { return false; }

 protected:
  gui::ComboWidget& Combo() const;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;

 private:
  void CreateCombo();
  int32_t FindSortedPosition(const CXString& text) const;
  gui::Result OnKeyMessage(const gui::Message& message);
  gui::Result OnButtonDown(const gui::Message& message);

  tComboPopupStyle style_;
  bool sorted_;
  const bool isDropTarget_;
  bool inMouseDown_ = false;
  ZT_Size maxSize_;
};

// A drop-down list of the items of a menu, in which item k has command k, with an optional label to its left. Its
// value is the chosen item, counted from 1. It holds a reference to the menu. Main thread only.
#pragma once

#include "framework/controls/platform_control.h"

namespace gui {
class ComboWidget;
}

class ZT_PopupMenu : public ZT_PlatformControl {
 public:
  /// The label is a sub-pane of the same view, and takes `titleWidth` pixels of the frame.
  ZT_PopupMenu(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_Menu* menu, int16_t titleWidth);
  ~ZT_PopupMenu() override;

  ZT_Menu* GetZTMenu() const { return menu_.get(); }
  virtual void AttachMenu(ZT_Menu* menu) { AttachMenu(menu, true); }
  void AttachMenu(ZT_Menu* menu, bool refresh);

  // ---- These change the menu, and do nothing without one.
  void AppendItem(const std::string& text, int32_t command) { AppendItem_Unicode(text, command, true); }
  void AppendItem_Unicode(const CXString& text, int32_t command, bool refill = true);
  void InsertItem(const std::string& text, int32_t command, int16_t after) { InsertItem_Unicode(text, command, after); }
  void InsertItem_Unicode(const CXString& text, int32_t command, int16_t afterItem);
  void AppendSeperator();
  void InsertSeperator(int16_t afterItem);
  void RemoveItem(int16_t item);
  /// The list keeps its entries until the next refill.
  void RemoveAllItems();

  int16_t GetControlVal() const override;
  void SetControlVal(int16_t value, bool broadcast = true) override;
  void OnControlClicked(int16_t /*part*/) override { SetControlVal(GetControlVal(), true); }
  std::string GetSelectionAsString() const { return GetSelectionAsString_Unicode().toUtf8(); }
  CXString GetSelectionAsString_Unicode() const;

  ZT_Size GetMinSize() override;
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {6, 4}; }
  void OnSetSize(const ZT_Size& size) override;
  void OnSetLocation(const ZT_Point& location, bool refresh) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  void ActivateSelf() override { TellLabel(&ZT_Pane::Activate); }
  void DeactivateSelf() override { TellLabel(&ZT_Pane::SuperviewDeactivate); }
  void ShowSelf() override;
  void HideSelf() override;
  void EnableSelf() override;
  void DisableSelf() override;

 private:
  gui::ComboWidget& Combo() const;
  void TellLabel(void (ZT_Pane::*action)());
  void PlaceParts();

  ZT_Ref<ZT_Menu> menu_;
  const int16_t titleWidth_;
  std::weak_ptr<gui::Widget> label_;
};

/// Replaces the list's entries by the items of the menu, which may be null.
void ZT_FillListFromMenu(gui::ComboWidget& list, const ZT_Menu* menu);

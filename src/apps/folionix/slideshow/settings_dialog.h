// What the dialogs of the slide show share: ways to show and read numbers, colours and choices. Main thread only.
#pragma once

#include "ui/dialogs/dialog.h"

class ZT_ComboPopupMenu;

namespace slideshow {

class SettingsDialog : public CUI_Dialog {
 protected:
  SettingsDialog(ZT_M_Commander* commander, const CXString& name);

  bool IsChecked(int32_t id) { return GetCheckValue(id) == kCheckOn; }
  ZT_ComboPopupMenu& Popup(int32_t id);

  void ShowNumber(int32_t id, int32_t number) { SetItemText(id, CXString::fromNumber(number)); }
  /// A text that is no number leaves `number` as it is.
  void ReadNumber(int32_t id, int32_t least, int32_t most, int32_t& number);

  void ShowColor(int32_t swatch, const ZT_RGBColor& color);
  void ChooseColor(int32_t swatch, ZT_RGBColor& color);

  /// For radio buttons that are numbered in a row from `first`, and stand for the values from 1 to `last`.
  template <class Choice>
  void ShowChoice(int32_t first, Choice last, Choice value) {
    SetRadioValue(first + std::clamp(static_cast<int32_t>(value), 1, static_cast<int32_t>(last)) - 1, 1);
  }
  template <class Choice>
  Choice ReadChoice(int32_t first, Choice last) {
    int32_t value = 1;
    while (value < static_cast<int32_t>(last) && !GetRadioValue(first + value - 1)) ++value;
    return static_cast<Choice>(value);
  }
};

}  // namespace slideshow

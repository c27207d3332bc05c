// A check box with three states, of which a click gives two. Main thread only.
#pragma once

#include "framework/controls/native_button.h"

enum ZT_E_CHECK_STATE : int16_t { kCheckState_Off = 0, kCheckState_On = 1, kCheckState_Mixed = 2 };

class ZT_CheckBox : public ZT_NativeButton {
 public:
  ZT_CheckBox(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title)
      : ZT_NativeButton(superview, info, title, gui::ButtonKind::kCheckBox) {}

  void OnControlClicked(int16_t part) override;
  int16_t OnMouseDown(ZT_Point& point) override;
  ZT_Size GetBestSize() override;
};

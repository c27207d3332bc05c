// A radio button. It turns itself on, and its group turns it off. Either may be destroyed first. Main thread only.
#pragma once

#include "framework/controls/native_button.h"
#include "framework/controls/radio_button_group.h"

class ZT_RadioButton : public ZT_NativeButton {
 public:
  /// Adds itself to `group`, which may be null.
  ZT_RadioButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_RadioButtonGroup* group);

  virtual ZT_RadioButtonGroup* GetRadioButtonGroup() { return GetButtonGroup(); }
  void OnControlClicked(int16_t /*part*/) override { SetControlVal(1, true); }
  ZT_Size GetBestSize() override;
  /// A group is one stop for Tab, which lands on the button that is on.
  const void* GetTabStopGroup() override { return GetRadioButtonGroup(); }
  ZT_M_Commander* GetTabStopTarget() override;

 protected:
  bool OnArrowKey(bool forwards) override;
};

// A line of text that is shown masked and never reaches the clipboard. Main thread only.
#pragma once

#include "framework/text/text_field.h"

class ZT_TextField_Password : public ZT_TextField_SingleLine {
 public:
  ZT_TextField_Password(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                        bool hasBorder = true, int16_t borderMargin = 0, bool autoScroll = true,
                        bool broadcastSelection = false, bool wantsFocusOnTargetSwitch = true)
      : ZT_TextField_SingleLine(superview, superCommander, info, hasBorder, borderMargin, autoScroll,
                                broadcastSelection, wantsFocusOnTargetSwitch, true) {}

  void SetPasswordText(const CXString& text) { SetText_Unicode(text, true); }
  /// The desktop's style chooses the mask.
  void SetPasswordChar(char) {}
  char GetPasswordChar() const { return '*'; }

  void OnCutCommand() override;
  void OnCopyCommand() override;
  int16_t DoMenuCommandExternal(int32_t command) override;
  bool UpdateMenuStatusExternal(int32_t command, ZT_M_MenuEnabler* enabler) override;
};

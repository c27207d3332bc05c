// The status bar of the main window. It belongs to its superview. Main thread only.
#pragma once

#include "framework/controls/status_bar.h"

class CUI_Statusbar : public ZT_StatusBar {
 public:
  CUI_Statusbar(ZT_View* superview, const ZT_S_PaneInfo& info) : ZT_StatusBar(superview, info, true, true, true) {}

  /// Keeps the bar along the bottom edge of a frame of that size.
  void FollowFrame(const ZT_Size& frame) {
    SetSize({frame.Width(), Height()});
    SetLocation({0, frame.Height() - Height()}, true);
  }
};

// A pane that shows one icon, to which it holds a reference. Main thread only.
#pragma once

#include "framework/graphics/icon.h"
#include "framework/panes/pane.h"

class ZT_IconPane : public ZT_Pane {
 public:
  /// Without an icon for the number -1. Loading throws as ZT_Icon does.
  ZT_IconPane(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t iconNumber, int16_t);
  ZT_IconPane(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_Icon* icon);

  void SetIcon(int16_t iconNumber);
  void SetIcon(ZT_Icon* icon);

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  ZT_Ref<ZT_Icon> icon_;
};

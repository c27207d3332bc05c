// A bar that shows one title, centred and cut to fit. Main thread only.
#pragma once

#include "framework/panes/view.h"

class ZT_WindowHeader : public ZT_View {
 public:
  ZT_WindowHeader(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title);

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  CXString title_;
};

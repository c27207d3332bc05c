// A top-level view for tests of panes: on screen from the start, and deleting its sub-panes.
#pragma once

#include "framework/panes/view.h"

class RootView : public ZT_View {
 public:
  explicit RootView(const ZT_Size& size = {400, 300}) : ZT_View(nullptr, {ZT_ZERO_POINT, size}) {
    SuperviewShow();
    SuperviewActivate();
  }
  ~RootView() override { DeleteSubPanes(); }
};

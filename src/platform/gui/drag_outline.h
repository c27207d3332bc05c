// A frame on the screen, above all windows, that shows where something would be dropped. Main thread only.
#pragma once

#include "platform/gui/widget.h"

namespace gui {

class DragOutline final : private Widget {
 public:
  DragOutline();
  void showAt(const Rect& area);
};

}  // namespace gui

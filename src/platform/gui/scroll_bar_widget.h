// A scroll bar with a 32-bit range. It never moves by itself: it tells its parent what the user
// wants with kHorizontalScroll or kVerticalScroll, and shows the value it is then given. Main
// thread only.
#pragma once

#include "platform/gui/widget.h"

class QScrollBar;

namespace gui {

class ScrollBarWidget final : public Widget {
 public:
  ScrollBarWidget(Widget* parent, Orientation orientation);

  /// The thumb covers `page` units, and so ends at maximum - page + 1.
  void setRange(int32_t minimum, int32_t maximum, int32_t page);
  void setValue(int32_t value);
  /// Where the thumb is, also while it is being dragged.
  int32_t thumbPosition() const;

 private:
  QScrollBar* bar() const;
  void report(ScrollCode code);

  int32_t value_ = 0;
};

}  // namespace gui

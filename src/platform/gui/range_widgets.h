// Controls that show a number within a range. Main thread only.
#pragma once

#include "platform/gui/widget.h"

namespace gui {

class ProgressWidget final : public Widget {
 public:
  ProgressWidget();
  void show(int32_t minimum, int32_t maximum, int32_t value);
};

/// Runs from 0 at the left or the top. The handler gets kHorizontalScroll or kVerticalScroll, with the widget as the
/// source and the new position as the value, for what the user does.
class SliderWidget final : public Widget {
 public:
  explicit SliderWidget(Orientation orientation);
  /// No tick marks for an interval of 0.
  void show(int32_t maximum, int32_t value, int32_t tickInterval);
};

/// The arrows never change the value themselves: the handler gets kNotify with the number of steps as its value.
class SpinWidget final : public Widget {
 public:
  explicit SpinWidget(bool withField);
  void setRange(int32_t minimum, int32_t maximum);
  void setBase(int32_t base);
  /// Selects the text.
  void setValue(int32_t value);
  /// Including what has been typed.
  int32_t value() const;
};

/// The corner by which a window is resized.
class SizeGripWidget final : public Widget {
 public:
  static constexpr int32_t kEdge = 14;

  explicit SizeGripWidget(Widget* parent);
};

}  // namespace gui

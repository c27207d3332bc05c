// What screen readers are told about widgets. Main thread only.
#pragma once

#include <string>
#include <string_view>

#include "platform/gui/types.h"

namespace gui {

class Widget;

void setAccessibleName(Widget& widget, std::u16string_view name);

struct AccessibleRow {
  std::u16string text;
  /// In the widget.
  Rect area;
  bool selected = false;
  bool focused = false;
};

/// A self-drawn list or tree, which answers for the rows in sight.
class AccessibleRows {
 public:
  virtual int32_t countAccessibleRows() = 0;
  /// `index` counts from 0 at the top of the widget.
  virtual AccessibleRow accessibleRow(int32_t index) = 0;

 protected:
  ~AccessibleRows() = default;
};

/// Null before the rows go, since a screen reader may still hold on to the widget.
void setAccessibleRows(Widget& widget, AccessibleRows* rows);
/// Has the focused row read out. Costs next to nothing while no screen reader runs.
void announceFocusedRow(const Widget& widget);

}  // namespace gui

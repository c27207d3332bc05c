// What screen readers are told about widgets. Main thread only.
#pragma once

#include <string>
#include <string_view>

#include "platform/gui/types.h"

class QWidget;

namespace gui {

class Widget;

/// What a self-drawn widget is.
enum class AccessibleRole { kContainer, kText, kPicture, kButton, kSeparator, kToolBar, kGroup };

/// For self-drawn widgets, which must be new: the functions below say the rest of them.
void makeAccessible(QWidget& native);
void setAccessibleRole(Widget& widget, AccessibleRole role);
/// For a self-drawn button whose widget takes the mouse also while it looks disabled.
void setAccessibleState(Widget& widget, bool enabled, bool checked);
void setAccessibleName(Widget& widget, std::u16string_view name);
/// The tool tip, which stands in for the name of a widget that has none.
void setAccessibleHint(Widget& widget, std::u16string_view text);
/// What is said of the window around `inside` when it opens.
void setAccessibleMessage(Widget& inside, std::u16string_view text);

struct AccessibleRow {
  enum class Branch { kNone, kClosed, kOpen };

  /// Its place in the whole list.
  int32_t item = 0;
  std::u16string text;
  /// In the widget.
  Rect area;
  bool selected = false;
  bool focused = false;
  /// In a tree: whether it can be opened, and what tells its level.
  Branch branch = Branch::kNone;
  std::u16string level{};
};

/// A self-drawn list or tree, which answers for the rows in sight.
class AccessibleRows {
 public:
  virtual int32_t countAccessibleRows() = 0;
  /// `index` counts from 0 at the top of the widget.
  virtual AccessibleRow accessibleRow(int32_t index) = 0;
  virtual bool isAccessibleTree() { return false; }

 protected:
  ~AccessibleRows() = default;
};

/// Null before the rows go, since a screen reader may still hold on to the widget.
void setAccessibleRows(Widget& widget, AccessibleRows* rows);
/// Has the focused row read out. Costs next to nothing while no screen reader runs.
void announceFocusedRow(const Widget& widget);

}  // namespace gui

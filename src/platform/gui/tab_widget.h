// A row of tabs above a frame, in which other widgets may lie. Indexes count from 0. When the user picks a tab, the
// handler gets kNotify with kSelectionChanged. Main thread only.
#pragma once

#include <string>
#include <string_view>

#include "platform/gui/widget.h"

namespace gui {

class TabWidget final : public Widget {
 public:
  static constexpr int32_t kNone = -1;

  TabWidget();

  void insert(int32_t index, std::u16string_view title);
  /// Removing the current tab leaves none current.
  void remove(int32_t index);
  std::u16string titleAt(int32_t index) const;
  void setTitleAt(int32_t index, std::u16string_view title);
  int32_t current() const { return current_; }
  /// Also scrolls the tab into sight.
  void setCurrent(int32_t index);

  Rect tabRect(int32_t index) const;
  /// The width that all tabs need.
  int32_t rowWidth() const;
  int32_t rowHeight() const;
  /// A width of 0 fits each tab to its title.
  void setTabSize(Size size);
  void setPadding(int32_t padding);

 private:
  class Row;
  class Frame;

  Row* row() const;

  int32_t current_ = kNone;
};

}  // namespace gui

// A row of column titles, counted from 0. It tells its parent of clicks and of dragged dividers
// with kNotify, and has it draw owner-drawn titles with kDrawItem. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/gui/image.h"
#include "platform/gui/widget.h"

namespace gui {

struct HeaderColumn {
  std::u16string title{};
  int32_t width = 0;
  Alignment alignment = Alignment::kLeft;
  bool ownerDrawn = false;
  Image image{};
  intptr_t data = 0;
};

class HeaderWidget final : public Widget {
 public:
  HeaderWidget(Widget* parent, bool clickable);

  int32_t count() const { return static_cast<int32_t>(columns_.size()); }
  /// A position beyond the end appends. Answers where the column went.
  int32_t insert(int32_t position, const HeaderColumn& column);
  /// These three refuse a position without a column.
  bool remove(int32_t position);
  bool set(int32_t position, const HeaderColumn& column);
  std::optional<HeaderColumn> get(int32_t position) const;

 private:
  class View;

  View* view() const;
  bool holds(int32_t position) const { return position >= 0 && position < count(); }
  void report(Notification notification, int32_t position);

  std::vector<HeaderColumn> columns_;
};

}  // namespace gui

// A hint in an empty MDI area. Main thread only.
#pragma once

#include <string_view>

namespace gui {

class Widget;

/// What the area says while no child is in sight.
void setMdiHint(Widget& area, std::u16string_view title, std::u16string_view advice);

}  // namespace gui

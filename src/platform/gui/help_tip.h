// The desktop's own tool tips, with their text asked for when the mouse rests. Main thread only.
#pragma once

#include <functional>
#include <string>

#include "platform/gui/types.h"

namespace gui {

class Widget;

/// `textAt` is given a point of the widget and answers plain text; an empty one shows nothing.
void setHelpTipSource(Widget& widget, std::function<std::u16string(Point)> textAt);

}  // namespace gui

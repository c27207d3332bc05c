// The desktop's own tool tips, with their text asked for when the mouse rests. Main thread only.
#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "platform/gui/types.h"

namespace gui {

class Widget;

/// `textAt` is given a point of the widget and answers plain text; an empty one shows nothing.
void setHelpTipSource(Widget& widget, std::function<std::u16string(Point)> textAt);

/// Shows a tip near a point of the screen until the mouse leaves `owner`.
void showHelpTip(Widget& owner, Point where, std::u16string_view text);
void hideHelpTip();
bool isHelpTipShown();
/// How long the mouse rests before a tip is due.
std::chrono::milliseconds helpTipDelay();

}  // namespace gui

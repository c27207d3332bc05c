// Drawing and key handling that several controls share. Main thread only.
#pragma once

#include "framework/graphics/rgb_color.h"
#include "platform/gui/message.h"
#include "platform/gui/port.h"

class CXString;
class ZT_Pane;

namespace controls {

/// The colour of the pane's text trait or of the theme; paler while the pane is disabled or switched off.
ZT_RGBColor textColorOf(const ZT_Pane& pane);
/// These three use the pane's font, and take "&" for the mark of an access key.
void drawLabel(ZT_Pane& pane, const gui::Rect& box, const CXString& text, gui::TextFormat format);
gui::Size labelSize(ZT_Pane& pane, const CXString& text);
inline int32_t labelWidth(ZT_Pane& pane, const CXString& text) { return labelSize(pane, text).width; }

/// Names the pane for screen readers.
void speakLabel(const ZT_Pane& pane, const CXString& text);

void drawRelief(gui::Port& port, const gui::Rect& rect, gui::Relief relief);
/// Moves the target to a neighbour in the tab group of the pane's window.
void moveTarget(ZT_Pane& pane, bool forwards);

/// Which way an arrow key points; nothing for any other message.
std::optional<bool> arrowPointsForwards(const gui::Message& message);

}  // namespace controls

/*
 * Holds the label, relief and keyboard helpers for controls. Labels are measured and drawn with
 * the same treatment of "&", so a size from labelSize fits what drawLabel draws, and speakLabel
 * removes the marks for screen readers.
 */
#include "framework/controls/control_support.h"

#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/theme.h"
#include "framework/windows/tab_group.h"
#include "framework/windows/window.h"
#include "platform/gui/accessibility.h"

namespace controls {

ZT_RGBColor textColorOf(const ZT_Pane& pane) {
  const ZT_TextTrait* trait = pane.GetTextTrait();
  ZT_RGBColor color = theme::inkFor(trait ? trait->GetColor() : ZT_RGB_BLACK_COLOR);
  // Mixing the ink half and half with the face colour makes it paler on any theme.
  if (!pane.IsEnabled() || pane.GetActiveState() == kTriState_Off) color = theme::mixed(theme::face(), color, 50);
  return color;
}

void drawLabel(ZT_Pane& pane, const gui::Rect& box, const CXString& text, gui::TextFormat format) {
  const ZT_CanvasPrep drawing(&pane);
  gui::Port* port = drawing.GetPlatformPort();
  if (!port || text.isEmpty()) return;
  // Puts the port's state back on return, so the label's colours do not leak into later drawing.
  const gui::PortStateGuard state(*port);
  port->state().textColor = textColorOf(pane);
  port->state().textBackground = gui::TextBackground::kTransparent;
  format.mnemonics = true;
  port->drawText(box, text, format);
}

gui::Size labelSize(ZT_Pane& pane, const CXString& text) {
  const ZT_CanvasPrep drawing(&pane);
  return pane.GetCanvas()->GetCurrentFont().measure(text, INT16_MAX, {.mnemonics = true});
}

void speakLabel(const ZT_Pane& pane, const CXString& text) {
  if (!pane.GetPlatformWindow()) return;
  std::u16string spoken;
  for (uint32_t index = 0; index < text.length(); ++index) {
    // Skips the mark and keeps the character after it, so "&&" yields one "&": "Save && E&xit" is
    // spoken as "Save & Exit". A lone "&" at the end is kept.
    if (text[index] == u'&' && index + 1 < text.length()) ++index;
    spoken += text[index];
  }
  gui::setAccessibleName(*pane.GetPlatformWindow(), spoken);
}

void drawRelief(gui::Port& port, const gui::Rect& rect, gui::Relief relief) {
  using enum gui::Edge;
  for (const gui::Edge edge : {kLeft, kTop, kRight, kBottom}) port.drawEdge(rect, edge, relief);
}

void moveTarget(ZT_Pane& pane, bool forwards) {
  const ZT_Window* window = pane.GetContainingWindow();
  ZT_TabGroup* group = window ? window->GetTabGroup() : nullptr;
  // Without a window or a tab group the target stays where it is.
  if (group) forwards ? group->SwitchToNextTarget() : group->SwitchToPreviousTarget();
}

std::optional<bool> arrowPointsForwards(const gui::Message& message) {
  if (message.code != gui::MessageCode::kKeyDown || message.isCharacter) return std::nullopt;
  // The range test relies on the arrow keys having neighbouring codes, from Left to Down. Left and
  // Up then answer false, which differs from no answer.
  if (message.key < gui::kKeyLeft || message.key > gui::kKeyDown) return std::nullopt;
  return message.key == gui::kKeyRight || message.key == gui::kKeyDown;
}

}  // namespace controls

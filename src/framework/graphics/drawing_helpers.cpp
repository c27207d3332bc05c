/*
 * Draws buttons, edges and text on a canvas's port, and measures text in its current font. Drawing
 * goes through the port and does nothing without one, while measuring needs no port and falls back
 * on a default font when there is no canvas. Lines of multi-line text are separated by carriage
 * returns.
 */
#include "framework/graphics/drawing_helpers.h"

#include <ranges>

#include "framework/graphics/canvas.h"
#include "platform/gui/system_colors.h"

namespace {

using gui::Edge;
using gui::Relief;

void drawButton(ZT_Canvas* canvas, const ZT_Rect& rect, bool pushed) {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas)) port->drawButton(rect, pushed);
}

void drawEdge(ZT_Canvas* canvas, const ZT_Rect& rect, Edge edge, Relief relief) {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas)) port->drawEdge(rect, edge, relief);
}

// Returns the font by value, so the callers can measure without checking for a null canvas.
gui::Font fontOf(const ZT_Canvas* canvas) { return canvas ? canvas->GetCurrentFont() : gui::Font(); }

}  // namespace

void DrawButton_Off(ZT_Canvas* canvas, const ZT_Rect& rect) { drawButton(canvas, rect, false); }
void DrawButton_On(ZT_Canvas* canvas, const ZT_Rect& rect) { drawButton(canvas, rect, true); }
void DrawWindowHeaderButton(ZT_Canvas* canvas, const ZT_Rect& rect) { drawButton(canvas, rect, false); }

void DrawEdge_Top(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kTop, Relief::kRaised); }
void DrawEdge_Bottom(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kBottom, Relief::kRaised); }
void DrawEdge_Left(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kLeft, Relief::kRaised); }
void DrawEdge_Right(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kRight, Relief::kRaised); }
void DrawEdge_Top_On(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kTop, Relief::kSunken); }
void DrawEdge_Bottom_On(ZT_Canvas* canvas, const ZT_Rect& rect) {
  drawEdge(canvas, rect, Edge::kBottom, Relief::kSunken);
}
void DrawEdge_Left_On(ZT_Canvas* canvas, const ZT_Rect& rect) { drawEdge(canvas, rect, Edge::kLeft, Relief::kSunken); }
void DrawEdge_Right_On(ZT_Canvas* canvas, const ZT_Rect& rect) {
  drawEdge(canvas, rect, Edge::kRight, Relief::kSunken);
}

void ZT_DrawCharAt(ZT_Canvas* canvas, char16_t character, int32_t h, int32_t v) {
  ZT_DrawTextAt(canvas, CXString(character), h, v);
}

void ZT_DrawTextAt(ZT_Canvas* canvas, const CXString& text, int32_t h, int32_t v) {
  // The caller's v is the bottom of the character cell, while the port is given the top: with v =
  // 100 and a cell 16 high, drawing starts at 84.
  if (gui::Port* port = ZT_Canvas::PortOf(canvas))
    port->drawText({h, v - port->state().font.cellHeight()}, text.view());
}

void ZT_DrawStatusTextAt(ZT_Canvas* canvas, const CXString& text, const ZT_Rect& rect, ZT_E_STATUS_BORDER border) {
  constexpr int32_t kTextMargin = 3;
  gui::Port* port = ZT_Canvas::PortOf(canvas);
  if (!port) return;
  // The background is filled first, since the edges and the text go on top of it.
  port->fill(rect, {gui::systemColor(gui::SystemColor::kButtonFace)});
  if (border != ZT_E_STATUS_BORDER::kNone) {
    for (const Edge edge : {Edge::kLeft, Edge::kTop, Edge::kRight, Edge::kBottom}) {
      port->drawEdge(rect, edge, border == ZT_E_STATUS_BORDER::kRaised ? Relief::kRaised : Relief::kSunken);
    }
  }

  // Leading tabs choose the alignment, and their number is capped at kJustify_Right. The search
  // finds no position in a text that is empty or all tabs; the length then limits the count, so
  // that substr below stays within the text.
  const auto tabs =
      static_cast<int16_t>(std::min<size_t>({text.view().find_first_not_of(u'\t'), text.length(), kJustify_Right}));
  ZT_Rect box = rect;
  // Keeps the text 3 units clear of the left and right edges; the height is left whole for
  // vertical centring.
  box.Inset(kTextMargin, 0);
  // Must be set up before the text settings change, so that the port's earlier state comes back at
  // the end of the function.
  const gui::PortStateGuard guard(*port);
  port->state().textBackground = gui::TextBackground::kTransparent;
  port->state().textColor = gui::systemColor(gui::SystemColor::kButtonText);
  port->drawText(box, text.view().substr(tabs),
                 {.alignment = ZT_AlignmentOf(tabs), .singleLine = true, .centerVertically = true});
}

int16_t ZT_GetCharWidth(ZT_Canvas* canvas, char16_t character) {
  return static_cast<int16_t>(fontOf(canvas).width({&character, 1}));
}

int32_t ZT_GetStringWidth(ZT_Canvas* canvas, const CXString& text) { return fontOf(canvas).width(text.view()); }

int32_t ZT_GetMaxStringWidth(ZT_Canvas* canvas, const CXString& text) {
  // An estimate from the width of "M" rather than a measurement: five characters at 10 each give
  // 50, whatever the letters are. ZT_GetStringWidth measures the actual text.
  return ZT_GetCharWidth(canvas, u'M') * static_cast<int32_t>(text.length());
}

ZT_Rect ZT_GetTextAreaBounds(ZT_Canvas* canvas, const CXString& text, int16_t lineHeight) {
  const gui::Font font = fontOf(canvas);
  int32_t widest = 0;
  // Each line is measured on its own, without its carriage return, and the widest one sets the
  // width.
  for (const auto line : std::views::split(text.view(), u'\r'))
    widest = std::max(widest, font.width({line.begin(), line.end()}));
  // There is one line more than there are carriage returns, so an empty text still counts as one
  // line. A negative lineHeight asks for the font's own; with 12, a text with one return is 24
  // high.
  const int64_t height =
      (std::ranges::count(text.view(), u'\r') + 1) * (lineHeight < 0 ? font.lineHeight() : lineHeight);
  // Both sides are capped at 32767, so that very long text gives the largest 16-bit size instead
  // of wrapping.
  return {0, 0, std::min<int32_t>(widest, INT16_MAX), std::min<int64_t>(height, INT16_MAX)};
}

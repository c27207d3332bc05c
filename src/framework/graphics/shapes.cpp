/*
 * Draws lines, frames and fills through the port of the shape's canvas, with the pen and colours
 * that the canvas has at the time of the call. Rectangles and regions share the area methods and
 * supply their form through Outline().
 */
#include "framework/graphics/shapes.h"

namespace {

int32_t sign(int32_t value) { return (value > 0) - (value < 0); }

/// The port leaves a line's last pixel out, so the line is taken one step further.
gui::Point stepBeyond(gui::Point from, gui::Point to) {
  const int32_t dh = to.x - from.x;
  const int32_t dv = to.y - from.y;
  // A line without length goes one step to the right, so that its single pixel is drawn.
  if (dh == 0 && dv == 0) return {to.x + 1, to.y};
  // Only these directions have a definite next pixel: (0, 0) to (3, 3) goes on to (4, 4), while
  // (0, 0) to (5, 2) stays as it is.
  const bool hasNextPixel = dh == 0 || dv == 0 || std::abs(dh) == std::abs(dv);
  return hasNextPixel ? gui::Point{to.x + sign(dh), to.y + sign(dv)} : to;
}

}  // namespace

void ZT_ImgShape_Line::DoLine(int32_t hs, int32_t vs, int32_t he, int32_t ve) {
  gui::Port* port = Port();
  if (!port) return;
  const gui::Point end = stepBeyond({hs, vs}, {he, ve});
  const int32_t shift = GetCanvas()->GetPen()->Size() / 2;
  port->moveTo({hs - shift, vs - shift});
  port->lineTo({end.x - shift, end.y - shift});
  // Leaves the port at the end point asked for, without the extra step and the shift.
  port->moveTo({he, ve});
}

void ZT_ImgShape_Area::Frame() {
  if (!Port()) return;
  const ZT_Pen& pen = *GetCanvas()->GetPen();
  Port()->frame(Outline(), {pen.GetColor()}, pen.Size());
}

void ZT_ImgShape_Area::Frame(const ZT_Pattern& pattern) {
  if (Port() && pattern.GetOSPattern())
    Port()->frame(Outline(), {.pattern = pattern.GetOSPattern()}, GetCanvas()->GetPen()->Size());
}

void ZT_ImgShape_Area::Fill() {
  if (Port()) Port()->fill(Outline(), {GetCanvas()->GetPen()->GetColor()});
}

void ZT_ImgShape_Area::Fill(const ZT_Pattern& pattern) {
  if (Port() && pattern.GetOSPattern()) Port()->fill(Outline(), {.pattern = pattern.GetOSPattern()});
}

void ZT_ImgShape_Area::Erase() {
  if (!Port()) return;
  // Must come before the mode is changed, so that copying applies to this fill alone.
  const gui::PortStateGuard guard(*Port());
  Port()->state().mixMode = gui::MixMode::kCopy;
  Port()->fill(Outline(), {GetCanvas()->GetBackgroundColor()});
}

void ZT_ImgShape_Rect::Invert() {
  if (Port()) Port()->invert(GetBounds());
}

void ZT_ImgShape_Region::Paint() {
  if (Port()) Port()->fill(Outline(), {GetCanvas()->GetForegroundColor()});
}

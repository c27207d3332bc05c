/*
 * Keeps the brush of a canvas's port in step with a colour and pattern, and remembers what the
 * port had before.
 */
#include "framework/graphics/brush.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"

ZT_Pattern::ZT_Pattern(int16_t bitmapNumber) { Set(graphics::loadBitmap(bitmapNumber)); }

void ZT_Pattern::Set(const gui::Image& tile) {
  tile_ = tile.isNull() ? nullptr : std::make_shared<const gui::Image>(tile);
}

ZT_Brush::ZT_Brush(ZT_Canvas* canvas) { UseInCanvas(canvas); }

void ZT_Brush::SetColor(const ZT_RGBColor& color) {
  color_ = color;
  UpdateBrush();
}

void ZT_Brush::UseInCanvas(ZT_Canvas* canvas) {
  canvas_ = canvas;
  UpdateBrush();
}

void ZT_Brush::UpdateBrush() {
  gui::Port* port = ZT_Canvas::PortOf(canvas_);
  if (!port) return;
  // Saved on the first update alone; a later colour change would otherwise store our own brush as
  // the port's earlier one.
  if (!previous_) previous_ = port->state().brush;
  port->state().brush = GetPlatformBrush();
}

void ZT_Brush::ResetCanvas() {
  gui::Port* port = ZT_Canvas::PortOf(canvas_);
  if (port && previous_) port->state().brush = *previous_;
  previous_.reset();
  canvas_ = nullptr;
}

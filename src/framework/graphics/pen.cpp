/*
 * Keeps a colour, width and style and writes them to the port as one pen whenever one of them
 * changes.
 */
#include "framework/graphics/pen.h"

#include "framework/graphics/canvas.h"

ZT_Pen::ZT_Pen(ZT_Canvas* canvas, gui::PenStyle style) : canvas_(canvas), style_(style) { UpdatePen(); }

void ZT_Pen::SetSize(uint16_t size) {
  size_ = size;
  UpdatePen();
}

void ZT_Pen::SetColor(const ZT_RGBColor& color) {
  color_ = color;
  UpdatePen();
}

void ZT_Pen::SetStyle(gui::PenStyle style) {
  style_ = style;
  UpdatePen();
}

void ZT_Pen::UseInCanvas(ZT_Canvas* canvas) {
  canvas_ = canvas;
  UpdatePen();
}

void ZT_Pen::UpdatePen() {
  gui::Port* port = ZT_Canvas::PortOf(canvas_);
  if (!port) return;
  // Only the first update stores the port's pen. A later one would store this object's own pen,
  // and ResetCanvas could not bring the earlier one back.
  if (!previous_) previous_ = port->state().pen;
  port->state().pen = {color_, size_, style_};
}

void ZT_Pen::ResetCanvas() {
  gui::Port* port = ZT_Canvas::PortOf(canvas_);
  if (port && previous_) port->state().pen = *previous_;
  previous_.reset();
  canvas_ = nullptr;
}

void ZT_Pen::Save() {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas_)) savedLevel_ = port->save();
}

void ZT_Pen::Restore() {
  // The level is used up: a second Restore without a Save passes 0.
  if (gui::Port* port = ZT_Canvas::PortOf(canvas_)) port->restore(std::exchange(savedLevel_, 0));
}

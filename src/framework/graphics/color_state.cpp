/*
 * Saves and restores a canvas's background colour.
 */
#include "framework/graphics/color_state.h"

#include "framework/graphics/canvas.h"

void ZT_ColorState::Save() {
  if (!canvas_) return;
  const gui::Port* port = ZT_Canvas::PortOf(canvas_);
  // The port's colour comes first because Default changes it without telling the canvas.
  saved_ = port ? ZT_RGBColor(port->state().backgroundColor) : canvas_->GetBackgroundColor();
}

void ZT_ColorState::Restore() {
  if (canvas_) canvas_->SetBackgroundColor(saved_);
}

void ZT_ColorState::Default() {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas_)) port->state().backgroundColor = gui::kWhite;
}

/*
 * Opens a pass on construction and ends it on destruction, lending the window's port to a canvas
 * that has none.
 */
#include "framework/graphics/canvas_scope.h"

#include "framework/panes/pane.h"

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Pane* pane) : ZT_ST_DCCanvas(pane->GetCanvas(), pane->GetPlatformWindow(), pane) {}

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window)
    : ZT_ST_DCCanvas(window ? canvas : nullptr, window, canvas ? canvas->GetDestinationPane() : nullptr) {}

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window, ZT_Pane* pane)
    : canvas_(canvas), window_(window) {
  if (!canvas) return;
  if (window) windowAlive_ = window->weak();
  // A canvas that has a port keeps it, so nested scopes leave the lending and the taking back to
  // the outermost one.
  if (window && !canvas->IsValid()) {
    gui::Port& port = window->port();
    borrowedPortLevel_ = port.save();
    port.state() = {};
    canvas->WrapPort(&port);
  }
  canvas->BeginDraw(pane, pane ? pane->GetEnvironment() : nullptr);
}

ZT_ST_DCCanvas::~ZT_ST_DCCanvas() {
  // If the window was deleted within the scope, neither it nor the canvas is touched.
  if (!canvas_ || (window_ && windowAlive_.expired())) return;
  canvas_->EndDraw();
  if (!borrowedPortLevel_) return;
  window_->port().restore(*borrowedPortLevel_);
  canvas_->UnwrapPort();
}

ZT_CanvasPrep::ZT_CanvasPrep(ZT_Pane* pane) : ZT_ST_DCCanvas(pane) {}

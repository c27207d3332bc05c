#include "framework/graphics/canvas_scope.h"

#include "framework/panes/pane.h"

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Pane* pane) : ZT_ST_DCCanvas(pane->GetCanvas(), pane->GetPlatformWindow(), pane) {}

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window)
    : ZT_ST_DCCanvas(window ? canvas : nullptr, window, canvas ? canvas->GetDestinationPane() : nullptr) {}

ZT_ST_DCCanvas::ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window, ZT_Pane* pane) : canvas_(canvas), window_(window) {
  if (!canvas) return;
  if (window && !canvas->IsValid()) {
    gui::Port& port = window->port();
    borrowedPort_.emplace(port);
    port.state() = {};
    canvas->WrapPort(&port);
  }
  canvas->BeginDraw(pane, pane ? pane->GetEnvironment() : nullptr);
}

ZT_ST_DCCanvas::~ZT_ST_DCCanvas() {
  if (!canvas_) return;
  canvas_->EndDraw();
  if (borrowedPort_) canvas_->UnwrapPort();
}

ZT_CanvasPrep::ZT_CanvasPrep(ZT_Pane* pane) : ZT_ST_DCCanvas(pane) {}

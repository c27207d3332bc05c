// Scopes in which a pane's canvas is ready to draw, inside or outside a paint message. They nest,
// and a pane with a window may be deleted inside them. Main thread only.
#pragma once

#include "framework/graphics/canvas.h"

/// Opens a drawing pass. A canvas without a port borrows the window's, in its initial state.
class ZT_ST_DCCanvas {
 public:
  explicit ZT_ST_DCCanvas(ZT_Pane* pane);
  /// Does nothing when either is null.
  ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window);
  ~ZT_ST_DCCanvas();
  ZT_ST_DCCanvas(const ZT_ST_DCCanvas&) = delete;
  ZT_ST_DCCanvas& operator=(const ZT_ST_DCCanvas&) = delete;

  gui::Port* GetPlatformPort() const { return ZT_Canvas::PortOf(canvas_); }
  ZT_Canvas* GetCanvas() const { return canvas_; }
  gui::Widget* GetWindow() const { return window_; }

 private:
  ZT_ST_DCCanvas(ZT_Canvas* canvas, gui::Widget* window, ZT_Pane* pane);

  ZT_Canvas* canvas_;
  gui::Widget* window_;
  std::weak_ptr<gui::Widget> windowAlive_;
  std::optional<int> borrowedPortLevel_;
};

/// The same, under the name that drawing code uses for its own pane.
class ZT_CanvasPrep : public ZT_ST_DCCanvas {
 public:
  explicit ZT_CanvasPrep(ZT_Pane* pane);
};

// A pixmap that owns a canvas. Renderers draw on `canvas()` with the functions of canvas_drawing.h, and may derive
// their own pixmap from this. At depth 8, 0 is white; at depth 1, 0 is black.
#pragma once

#include "plugins/sdk/canvas/canvas.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

class CCanvasPixmap : public RowPixmap {
 public:
  /// Rows that the canvas only describes must outlive the pixmap.
  static HRESULT CreatePixmap(tCanvas canvas, IPixmap** pixmap);

  /// Both close the earlier canvas.
  HRESULT Open(int32_t width, int32_t height, int32_t depth);
  HRESULT AdoptCanvas(tCanvas canvas);

  tCanvas& canvas() { return canvas_; }

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  tCanvas canvas_;
};

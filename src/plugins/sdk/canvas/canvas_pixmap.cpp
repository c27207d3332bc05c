/*
 * Serves the rows of a canvas as a pixmap. Open and CreatePixmap both end in AdoptCanvas, which
 * sets a shape only once the canvas is known to have its pixels.
 */
#include "plugins/sdk/canvas/canvas_pixmap.h"

HRESULT CCanvasPixmap::CreatePixmap(tCanvas canvas, IPixmap** pixmap) {
  const auto made = makeObject<CCanvasPixmap>();
  return SUCCEEDED(made->AdoptCanvas(std::move(canvas))) ? made.handOut(pixmap) : E_FAIL;
}

HRESULT CCanvasPixmap::Open(int32_t width, int32_t height, int32_t depth) {
  setShape({});
  // Frees the old image before the new one is made; CanvasOpen still finds the text mode and font
  // size in the closed canvas.
  CanvasClose(canvas_);
  if (CanvasOpen(canvas_, depth, width, height) != CanvasResult::kOk) return E_FAIL;
  return AdoptCanvas(std::move(canvas_));
}

HRESULT CCanvasPixmap::AdoptCanvas(tCanvas canvas) {
  setShape({});
  canvas_ = std::move(canvas);
  if (!CanvasHasPixels(canvas_)) return E_FAIL;
  setShape({static_cast<uint32_t>(canvas_.depth), static_cast<uint32_t>(canvas_.width),
            static_cast<uint32_t>(canvas_.height)});
  return S_OK;
}

bool CCanvasPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  // Checked again because canvas() lets a renderer change the height after the shape was set.
  if (!CanvasHasPixels(canvas_) || y >= static_cast<uint32_t>(canvas_.height)) return false;
  CanvasReadRow(canvas_, static_cast<int32_t>(y), static_cast<int32_t>(left), static_cast<int32_t>(count), target);
  return true;
}

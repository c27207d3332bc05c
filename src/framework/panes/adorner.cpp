#include "framework/panes/adorner.h"

#include "framework/graphics/shapes.h"
#include "framework/panes/pane.h"

void ZT_Adorner::Refresh(ZT_Pane* pane) {
  if (!pane || !pane->IsVisible()) return;
  pane->PrepareDraw();
  pane->DoRefresh();
}

void ZT_Adorner_Border::OnDrawAdorner(ZT_Canvas& canvas, ZT_Pane* pane) {
  ZT_Rect border = pane->GetLocalBounds();
  border.Inset(-margin_, -margin_);
  ZT_Pen& pen = *canvas.GetPen();
  const uint16_t size = pen.Size();
  pen.SetSize(penWidth_);
  ZT_ImgShape_Rect(&canvas, border).Frame();
  pen.SetSize(size);
}

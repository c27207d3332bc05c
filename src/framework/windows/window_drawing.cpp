// What a window paints itself, its cursor and its tool tips.
#include "framework/graphics/canvas_scope.h"
#include "framework/panes/adorner.h"
#include "framework/windows/window.h"
#include "platform/gui/help_tip.h"
#include "platform/gui/port.h"
#include "platform/gui/screen.h"
#include "platform/gui/system_colors.h"

namespace {

constexpr int16_t kCaptionInset = 3;

/// Draws the button that ends at `right` and answers where the next one ends.
int32_t drawCaptionButton(gui::Port& port, const gui::Rect& caption, int32_t right, std::u16string_view symbol) {
  // With a caption 20 high the button is 18 square, one unit inside the top and bottom edges. The
  // answer lies 20 further left, which leaves a gap of 2 between neighbours.
  const int32_t side = caption.height() - 2;
  const gui::Rect button = gui::Rect::at({right - side, caption.top + 1}, {side, side});
  port.drawButton(button, false);
  port.drawText(button, symbol, {.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true});
  return right - caption.height();
}

}  // namespace

void ZT_Window::InvalPortRegion(const ZT_Region& region) {
  if (GetPlatformWindow()) GetPlatformWindow()->invalidate(region.GetRegion(), property_.eraseOnInvalidate);
}

void ZT_Window::InvalPortRect(const ZT_Rect& rect) {
  // InvalPortRegion does not do this by itself, so a caller that goes there directly keeps the
  // last prepared pane.
  ClearLastPrepareDrawPane();
  InvalPortRegion(rect);
}

void ZT_Window::Erase(ZT_Region& region) {
  const ZT_CanvasPrep drawing(this);
  PrepareDraw();
  if (gui::Port* port = drawing.GetPlatformPort()) port->fill(region.GetRegion(), {GetEffectiveBackgroundColor()});
}

void ZT_Window::OnDrawSelf(ZT_Region& region) {
  // Switching off eraseOnInvalidate leaves out the adorners below as well as the erasing.
  if (!property_.eraseOnInvalidate) return;
  const ZT_CanvasPrep drawing(this);
  OnEraseSelf(region);
  // Adorners are numbered from 1, so the bound is inclusive. They come after the erase, which
  // would otherwise paint over them.
  for (int16_t index = 1; index <= GetNumberPreDrawAdorners(); ++index)
    GetNthPreDrawAdorner(index)->OnDrawAdorner(*GetCanvas(), this);
}

gui::Result ZT_Window::DrawWindow(const gui::Message& message) { return gui::Widget::passOn(message); }

ZT_Rect ZT_Window::CalculateCaptionTextRect() {
  return {kCaptionInset, kCaptionInset, ContentWidth() - kCaptionInset, gui::titleBarHeight() + 1};
}

void ZT_Window::HandlePaintTitleBar() {
  const ZT_CanvasPrep drawing(this);
  gui::Port* port = drawing.GetPlatformPort();
  if (!port) return;
  const gui::Rect caption = CalculateCaptionTextRect();
  port->fill(caption, {gui::systemColor(gui::SystemColor::kHighlight)});
  int32_t right = caption.right;
  // Buttons are placed from the right edge leftwards. Without a close box the zoom button takes
  // the right end.
  if (property_.hasCloseBox) right = drawCaptionButton(*port, caption, right, u"×") - 1;
  // The inner call runs first and draws the zoom button; its result is the right end of the
  // minimize button.
  if (property_.zoomable) drawCaptionButton(*port, caption, drawCaptionButton(*port, caption, right, u"□"), u"–");
}

void ZT_Window::DoSetCursor(const ZT_Point& point) {
  ZT_Pane* pane = FindSubPane(point, true);
  (pane ? pane : this)->DoSetCursor(point);
}

void ZT_Window::AddToolTipPane(ZT_Pane* pane) {
  if (!pane || !pane->GetPlatformWindow()) return;
  // The widget's tip source can be asked long after this call, so it holds weak pointers and keeps
  // neither window nor widget alive. The switch toolTipsEnabled_ is read at each request, so
  // changing it needs no new registration.
  const auto textAt = [window = GetWeakPointer(), widget = pane->GetPlatformWindow()->weak()](gui::Point point) {
    const auto owner = window.lock();
    ZT_Pane* shownFor = FromWindow(widget.lock().get());
    if (!owner || !owner->toolTipsEnabled_ || !shownFor) return std::u16string();
    return shownFor->GetHelpString(ZT_Point(point)).release();
  };
  gui::setHelpTipSource(*pane->GetPlatformWindow(), textAt);
}

// How a pane looks, and how it is painted, adorned and printed.
#include "base/util/scope_guard.h"
#include "framework/graphics/canvas_environment.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/picture.h"
#include "framework/graphics/theme.h"
#include "framework/panes/adorner.h"
#include "framework/panes/view.h"

// Holds a pane's canvas, colours and adorners and puts them on the screen or on paper. On_WM_PAINT
// points the canvas at the window's port, erases if asked and reaches OnDrawSelf through OnDraw
// and DrawWithAdorners. An attached environment decides the colours before the pane's own settings
// do, and where neither speaks the superview or the theme fills in. OnPrint borrows the same
// canvas for the printer's port, with the printing place and size in force until it returns.
std::unique_ptr<ZT_Canvas> ZT_Pane::SetCanvas(std::unique_ptr<ZT_Canvas> canvas) {
  return std::exchange(canvas_, std::move(canvas));
}

ZT_Canvas* ZT_Pane::GetTopviewCanvas() const { return superview_ ? superview_->GetTopviewCanvas() : GetCanvas(); }

// ---- Invalidation

void ZT_Pane::DoRefresh() {
  if (IsVisible()) InvalPortRect(GetVisibleBounds());
}

void ZT_Pane::RefreshIf(bool refresh) {
  if (!refresh || !IsVisible()) return;
  PrepareDraw();
  DoRefresh();
}

// A canvas that has a port may be in the middle of On_WM_PAINT, and painting at once could enter
// that a second time, so the window is only marked for later. Without a port it is painted right
// away.
void ZT_Pane::DoPortUpdate() {
  if (!window_) return;
  if (ZT_Canvas::PortOf(GetCanvas())) {
    window_->invalidate();
  } else {
    window_->paintNow();
  }
}

void ZT_Pane::InvalPortRegion(const ZT_Region& region) {
  if (superview_) superview_->InvalPortRegion(region);
}

void ZT_Pane::InvalLocalRect(const ZT_Rect& rect) { InvalLocalRegion(rect); }

void ZT_Pane::InvalLocalRegion(const ZT_Region& region) {
  if (window_) window_->invalidate(region.GetRegion());
}

// ---- Look

void ZT_Pane::SetBackgroundColor(const ZT_RGBColor& color, bool refresh) {
  backgroundColor_ = color;
  // Without the flag ChosenBackgroundColor would pass over the new colour. An attached environment
  // still goes first.
  useBackgroundColor_ = true;
  On_WM_CTLCOLOR();
  RefreshIf(refresh);
}

void ZT_Pane::SetBackgroundImage(ZT_Picture* picture) { backgroundImage_ = picture; }

void ZT_Pane::AttachEnvironment(ZT_CanvasEnvironment* environment) {
  environment_ = environment;
  On_WM_CTLCOLOR();
}

void ZT_Pane::AttachTextTrait(ZT_TextTrait* trait) {
  textTrait_ = trait;
  ApplyTextTrait();
  On_WM_CTLCOLOR();
}

void ZT_Pane::ApplyTextTrait() {
  if (!window_ || !canvas_ || !textTrait_) return;
  const ZT_ST_DCCanvas drawing(this);
  canvas_->GetFont()->SetUpdateWindow(window_.get());
  canvas_->GetFont()->SetFromTextTrait(*textTrait_);
  canvas_->SetForegroundColor(ZT_RGBColor(theme::inkFor(textTrait_->GetColor())));
  const gui::Alignment alignment = ZT_AlignmentOf(textTrait_->GetJustification());
  if (alignment != gui::Alignment::kLeft) window_->setTextAlignment(alignment);
}

// An empty answer means the pane has no background of its own, and the caller decides:
// On_WM_CTLCOLOR leaves the control as it is, while GetEffectiveBackgroundColor asks the
// superview.
std::optional<ZT_RGBColor> ZT_Pane::ChosenBackgroundColor() const {
  if (environment_) return environment_->GetBackgroundColor();
  return useBackgroundColor_ ? std::optional(GetBackgroundColor()) : std::nullopt;
}

std::optional<ZT_RGBColor> ZT_Pane::ChosenForegroundColor() const {
  if (environment_) return environment_->GetForegroundColor();
  return textTrait_ ? std::optional(ZT_RGBColor(theme::inkFor(textTrait_->GetColor()))) : std::nullopt;
}

ZT_RGBColor ZT_Pane::GetEffectiveBackgroundColor() const {
  if (const auto chosen = ChosenBackgroundColor()) return *chosen;
  return superview_ ? superview_->GetEffectiveBackgroundColor() : GetBackgroundColor();
}

void ZT_Pane::SetForeBackColors(ZT_Canvas* canvas) {
  if (!canvas) canvas = GetCanvas();
  if (!canvas) return;
  if (const auto background = ChosenBackgroundColor()) {
    canvas->SetBackgroundColor(*background);
  } else if (superview_) {
    // The superview puts its own foreground on this canvas too, so the pane's foreground has to be
    // set after this call.
    superview_->SetForeBackColors(canvas);
  }
  canvas->SetForegroundColor(ChosenForegroundColor().value_or(theme::text()));
}

void ZT_Pane::GetForeBackColors(ZT_RGBColor& fore, ZT_RGBColor& back) const {
  fore = environment_ ? environment_->GetForegroundColor() : ZT_RGB_BLACK_COLOR;
  back = environment_ ? environment_->GetBackgroundColor() : ZT_RGB_WHITE_COLOR;
}

void ZT_Pane::GetPaneColorInfo(int16_t& depth, bool& color) const {
  constexpr int16_t kTrueColorDepth = 24;
  depth = kTrueColorDepth;
  color = true;
}

void ZT_Pane::On_WM_CTLCOLOR() {
  if (!window_ || window_->isSelfDrawn()) return;
  if (const auto background = ChosenBackgroundColor()) window_->setBackgroundColor(*background);
  if (const auto foreground = ChosenForegroundColor()) window_->setTextColor(*foreground);
}

// ---- Painting

gui::Result ZT_Pane::On_WM_PAINT(const gui::Message& message) {
  // An adopted control draws itself first; what the pane draws lies on top.
  gui::Widget::passOn(message);
  ZT_Region region{ZT_Rect(message.area)};
  if (!IsVisible() || !canvas_ || region.IsEmpty()) return 0;

  // OnEraseSelf finds the port through the canvas, so the redirection has to be in place before it
  // and last until OnDraw is done.
  const ZT_Canvas::Redirection painting(*canvas_, window_->port());
  if (message.erase && eraseOnPaint_) OnEraseSelf(region);
  OnDraw(region);
  return 0;
}

gui::Result ZT_Pane::On_WM_ERASEBKGND(const gui::Message&) {
  if (!window_) return 1;
  const ZT_Rect area = GetVisibleBounds();
  if (!transparent_) window_->port().fill(area, {GetEffectiveBackgroundColor()});
  if (backgroundImage_) backgroundImage_->Draw(&window_->port(), area, area);
  return 1;
}

void ZT_Pane::OnEraseSelf(ZT_Region& region) {
  gui::Port* port = ZT_Canvas::PortOf(GetCanvas());
  // Bounds is a single rectangle, so for an L-shaped region the missing corner is erased as well.
  const ZT_Rect area = region.Bounds();
  if (!port || area.IsEmpty()) return;
  if (!transparent_) port->fill(area, {GetEffectiveBackgroundColor()});
  if (backgroundImage_) backgroundImage_->Draw(port, area, area);
}

void ZT_Pane::OnDraw(ZT_Region& region) {
  if (IsVisible()) DrawWithAdorners(region);
}

// Needs a canvas, which On_WM_PAINT checks for. The post-draw adorners come last and so lie over
// what the pane draws.
void ZT_Pane::DrawWithAdorners(ZT_Region& region) {
  const ZT_CanvasPrep drawing(this);
  const auto draw = [this](ZT_Adorner& adorner) { adorner.OnDrawAdorner(*canvas_, this); };
  VisitAdorners(preDrawAdorners_, draw);
  OnDrawSelf(region);
  VisitAdorners(postDrawAdorners_, draw);
}

// ---- Adorners

void ZT_Pane::AddAdorner(Adorners& adorners, ZT_Adorner* adorner) {
  if (adorner) adorners.emplace_back(adorner)->Refresh(this);
}

void ZT_Pane::RemoveAdorner(Adorners& adorners, ZT_Adorner* adorner) {
  if (!adorner) return;
  // Comes before the erase, which may drop the last reference to the adorner.
  adorner->Refresh(this);
  std::erase_if(adorners, [&](const ZT_Ref<ZT_Adorner>& held) { return held.get() == adorner; });
}

// Counts from 1: with two adorners, 1 and 2 find one, while 0 and 3 give null.
ZT_Adorner* ZT_Pane::NthAdorner(const Adorners& adorners, int16_t n) {
  return n >= 1 && n <= std::ssize(adorners) ? adorners[n - 1].get() : nullptr;
}

/// Takes a copy, since an adorner may change the list.
void ZT_Pane::VisitAdorners(Adorners adorners, const std::function<void(ZT_Adorner&)>& visit) {
  for (const ZT_Ref<ZT_Adorner>& adorner : adorners) {
    // What an adorner does to the canvas should not reach the next one or OnDrawSelf, so the
    // remembered pane is cleared on both sides of the visit and the pane is prepared anew.
    ClearLastPrepareDrawPane();
    visit(*adorner);
    ClearLastPrepareDrawPane();
    PrepareDraw();
  }
}

void ZT_Pane::RefreshAdorners() {
  const auto refresh = [this](ZT_Adorner& adorner) { adorner.Refresh(this); };
  VisitAdorners(postDrawAdorners_, refresh);
  VisitAdorners(preDrawAdorners_, refresh);
}

// ---- Printing

void ZT_Pane::CountTiles(ZT_Printer*, const ZT_Rect&, uint16_t* across, uint16_t* down) {
  *across = 1;
  *down = 1;
}

// A print location of (20, 30) makes the origin (-20, -30). There is room for one saved origin, so
// a begin needs its end before the next begin.
void ZT_Pane::OnBeginPrinting(ZT_Printer*) { originBeforePrinting_ = std::exchange(origin_, -printLocation_); }
void ZT_Pane::OnEndPrinting(ZT_Printer*) { origin_ = originBeforePrinting_; }

void ZT_Pane::OnPrint(ZT_Region& region, ZT_Canvas* printerCanvas, uint16_t page) {
  gui::Port* port = ZT_Canvas::PortOf(printerCanvas);
  if (!port || !canvas_) return;
  // Code called from here on sees the pane at its printing place and size. Both values go back on
  // return.
  const ScopedValue location(location_, printLocation_);
  const ScopedValue size(size_, printSize_);
  // Has to come before the origin is changed below, so that the port gets its old state back.
  const gui::PortStateGuard portState(*port);
  const ZT_Canvas::Redirection printing(*canvas_, *port);

  canvas_->BeginDraw(this, GetEnvironment());
  // The pane's own top left corner goes to its place on the paper.
  port->state().origin = -printLocation_;
  ClearLastPrepareDrawPane();
  PrepareDraw(printerCanvas);
  // Paper is white on a dark desktop too.
  if (gui::Color(canvas_->GetForegroundColor()) == theme::text()) canvas_->SetForegroundColor(ZT_RGB_BLACK_COLOR);
  OnPrintSelf(region, page);
  canvas_->EndDraw();
}

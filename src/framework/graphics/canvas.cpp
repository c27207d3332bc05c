/*
 * Opens and closes drawing passes on a borrowed port. The outermost BeginDraw sets origin and
 * colours and attaches pen, brush and font; the EndDraw that brings the nesting back to zero
 * resets them. The colour setters store the value first and pass it on if there is a port.
 * Redirection swaps in another port for a scope, and its destructor hands the interrupted pass
 * back.
 */
#include "framework/graphics/canvas.h"

#include "framework/graphics/bitmap.h"
#include "framework/graphics/canvas_environment.h"
#include "framework/graphics/theme.h"
#include "framework/panes/pane.h"

ZT_Canvas::ZT_Canvas(ZT_Pane* destination) : destination_(destination) {}
ZT_Canvas::ZT_Canvas(gui::Port* port) { port_ = port; }

// The port is left alone: it may have gone already.
ZT_Canvas::~ZT_Canvas() = default;

void ZT_Canvas::WrapPort(gui::Port* port) {
  // A first port is accepted even during a pass; a replacement has to wait until the nesting is
  // back at zero.
  if (!port_ || drawNesting_ == 0) port_ = port;
}

void ZT_Canvas::WrapPort(gui::Port* port, bool) { port_ = port; }

void ZT_Canvas::BeginDraw(ZT_Pane* pane, ZT_CanvasEnvironment* environment) {
  // Inner passes are just counted, so their pane and environment have no effect.
  if (++drawNesting_ > 1) return;
  if (port_) port_->state().origin = pane ? pane->GetDrawingOrigin() : ZT_ZERO_POINT;
  if (environment) {
    SetBackgroundColor(environment->GetBackgroundColor());
    SetForegroundColor(environment->GetForegroundColor());
  } else {
    SetBackgroundColor(pane ? pane->GetBackgroundColor() : ZT_RGB_WHITE_COLOR);
    SetForegroundColor(pane ? ZT_RGBColor(theme::text()) : ZT_RGB_BLACK_COLOR);
  }
  // The EndDraw of an earlier pass detached the brush from the canvas, so a colour set above may
  // have been stored in it without reaching the port. Attaching again brings it there.
  AttachDrawingObjects();
}

void ZT_Canvas::AttachDrawingObjects() {
  pen_.UseInCanvas(this);
  brush_.UseInCanvas(this);
  font_.UseInCanvas(this);
}

void ZT_Canvas::EndDraw() {
  // An EndDraw without a BeginDraw leaves the count at zero rather than taking it below.
  if (drawNesting_ > 0) --drawNesting_;
  if (drawNesting_ > 0 || !port_) return;
  pen_.ResetCanvas();
  brush_.ResetCanvas();
  font_.ResetCanvas();
}

void ZT_Canvas::SetForegroundColor(const ZT_RGBColor& color) {
  foreground_ = color;
  if (!port_) return;
  pen_.SetColor(color);
  port_->state().textColor = color;
}

void ZT_Canvas::SetBackgroundColor(const ZT_RGBColor& color) {
  background_ = color;
  if (!port_) return;
  port_->state().backgroundColor = color;
  brush_.SetColor(color);
}

void ZT_Canvas::SetPixel(const ZT_RGBColor& color, int32_t h, int32_t v) {
  if (port_) port_->setPixel({h, v}, color);
}

ZT_RGBColor ZT_Canvas::GetPixelRGBColor(int32_t h, int32_t v) { return port_ ? port_->pixel({h, v}) : gui::kWhite; }

void ZT_Canvas::SetTransferMode(gui::MixMode mode) {
  if (port_) port_->state().mixMode = mode;
}

gui::MixMode ZT_Canvas::GetTransferMode() const { return port_ ? port_->state().mixMode : gui::MixMode::kCopy; }

void ZT_Canvas::SetTextTransferMode(gui::TextBackground mode) {
  if (port_) port_->state().textBackground = mode;
}

gui::TextBackground ZT_Canvas::GetTextTransferMode() const {
  return port_ ? port_->state().textBackground : gui::TextBackground::kOpaque;
}

// Without a port, measuring falls back on the canvas's own font object.
const gui::Font& ZT_Canvas::GetCurrentFont() const { return port_ ? port_->state().font : font_.GetWinFontObject(); }

ZT_Size ZT_Canvas::GetTextSize_Unicode(const CXString& text) const {
  const gui::Font& font = GetCurrentFont();
  // Wide text is capped at 32767, since the size holds 16-bit sides and a larger width would wrap
  // to a wrong or negative one.
  return {std::min<int32_t>(font.width(text.view()), INT16_MAX), font.cellHeight()};
}

int16_t ZT_Canvas::GetBitDepth() {
  const ZT_Bitmap* bitmap = GetBitmap();
  return bitmap ? bitmap->GetBitCount() : 1;
}

// Setting the nesting to zero makes the next BeginDraw an outermost one, so it sets up the new
// port in full. The old port, count, tools and colours are kept here for the destructor.
ZT_Canvas::Redirection::Redirection(ZT_Canvas& canvas, gui::Port& port)
    : canvas_(canvas),
      port_(std::exchange(canvas.port_, &port)),
      drawNesting_(std::exchange(canvas.drawNesting_, 0)),
      pen_(canvas.pen_),
      brush_(canvas.brush_),
      foreground_(canvas.foreground_),
      background_(canvas.background_) {}

ZT_Canvas::Redirection::~Redirection() {
  canvas_.port_ = port_;
  canvas_.drawNesting_ = drawNesting_;
  // No pass was interrupted, so there are no settings to put back, and colours chosen during the
  // redirection stay.
  if (drawNesting_ == 0) return;
  canvas_.pen_ = pen_;
  // The copy includes the brush remembered from the old port, so the EndDraw of the interrupted
  // pass can still give it back.
  canvas_.brush_ = brush_;
  canvas_.foreground_ = foreground_;
  canvas_.background_ = background_;
  // The font was not copied. It gets its canvas again because an EndDraw inside the scope called
  // ResetCanvas on it.
  canvas_.font_.SetCanvas(&canvas_);
}

/*
 * Gives a canvas its own bitmap and a port onto it, and copies the result to other ports, plainly,
 * stretched or blended. The public constructors either take the scale of a pane's window, canvas
 * or port, or ask for a bitmap of a given depth. The copying overloads for canvases pass on to
 * those for ports, and both levels accept null.
 */
#include "framework/graphics/offscreen_canvas.h"

#include "framework/core/exceptions.h"
#include "framework/panes/pane.h"
#include "platform/gui/system_colors.h"

namespace {

double scaleOf(const gui::Port* port) { return port ? port->scale() : 1; }

double scaleOf(const ZT_Canvas* canvas, const ZT_Pane* pane) {
  gui::Widget* window = pane ? pane->GetPlatformWindow() : nullptr;
  // A pane's window decides before the canvas does; with neither, the scale is 1.
  return scaleOf(window ? &window->port() : ZT_Canvas::PortOf(canvas));
}

double opacityOf(double transparency) {
  constexpr double kLeastTransparency = 0.01;
  constexpr double kOpaque = 255;
  // The negative product wraps around in the unsigned byte, which turns transparency into opacity:
  // 0.5 gives -127, hence 129, and 1 gives -255, hence 1. A plain 0 would stay 0 and make the
  // image invisible, so 0.01 stands in for it: -2, hence 254.
  const auto alpha =
      static_cast<uint8_t>(static_cast<int32_t>(-kOpaque * (transparency == 0 ? kLeastTransparency : transparency)));
  return alpha / kOpaque;
}

}  // namespace

ZT_OffscreenPortCanvas::ZT_OffscreenPortCanvas(const ZT_Rect& bounds, gui::Port* compatible)
    : ZT_OffscreenPortCanvas(bounds, nullptr, scaleOf(compatible)) {}

ZT_OffscreenPortCanvas::ZT_OffscreenPortCanvas(const ZT_Rect& bounds, ZT_Canvas* compatible, ZT_Pane* pane)
    : ZT_OffscreenPortCanvas(bounds, pane, scaleOf(compatible, pane)) {}

ZT_OffscreenPortCanvas::ZT_OffscreenPortCanvas(const ZT_Rect& bounds, ZT_Pane* pane, double scale)
    : ZT_Canvas(pane), scale_(scale) {
  // Needs scale_, which the initialiser list has set by now, to make the bitmap.
  Resize(bounds);
  WrapPort(&memoryPort_);
}

ZT_OffscreenPortCanvas::ZT_OffscreenPortCanvas(const ZT_Rect& bounds, int16_t depth, bool alternateColors)
    : bounds_(bounds), bitmap_(depth, bounds.GetSize(), alternateColors) {
  if (GetImage().isNull()) throw ZT_MemoryException();
}

void ZT_OffscreenPortCanvas::Resize(const ZT_Rect& bounds) {
  bounds_ = bounds;
  bitmap_ = ZT_Bitmap(gui::Image(bounds.GetSize(), gui::systemColor(gui::SystemColor::kWindow), scale_));
}

// Pane and environment are ignored, as the port is this canvas's own. EndDraw does nothing, so
// settings last from one pass to the next.
void ZT_OffscreenPortCanvas::BeginDraw(ZT_Pane*, ZT_CanvasEnvironment*) {
  WrapPort(&memoryPort_);
  AttachDrawingObjects();
}

void ZT_OffscreenPortCanvas::CopyImage(gui::Port* destination, const ZT_Rect& to, gui::CopyMode mode) const {
  // The source takes the destination's size, so pixels are not stretched; it starts at (0, 0)
  // because the image does not follow bounds_.
  CopyImage(destination, {ZT_ZERO_POINT, to.GetSize()}, to, mode);
}

void ZT_OffscreenPortCanvas::CopyImage(ZT_Canvas* destination, const ZT_Rect& to, gui::CopyMode mode) const {
  if (destination) CopyImage(destination->GetPlatformPort(), to, mode);
}

void ZT_OffscreenPortCanvas::CopyImage(gui::Port* destination, const ZT_Rect& from, const ZT_Rect& to,
                                       gui::CopyMode mode) const {
  if (destination) destination->drawImage(GetImage(), from, to, mode);
}

void ZT_OffscreenPortCanvas::CopyImage(ZT_Canvas* destination, const ZT_Rect& from, const ZT_Rect& to,
                                       gui::CopyMode mode) const {
  if (destination) CopyImage(destination->GetPlatformPort(), from, to, mode);
}

void ZT_OffscreenPortCanvas::CopyImageWithBlend(gui::Port* destination, const ZT_Rect& from, const ZT_Rect& to,
                                                double transparency) const {
  if (destination) destination->drawImage(GetImage(), from, to, gui::CopyMode::kCopy, opacityOf(transparency));
}

void ZT_OffscreenPortCanvas::CopyImageWithBlend(ZT_Canvas* destination, const ZT_Rect& from, const ZT_Rect& to,
                                                double transparency) const {
  if (destination) CopyImageWithBlend(destination->GetPlatformPort(), from, to, transparency);
}

std::unique_ptr<ZT_OffscreenPortCanvas> ZT_OffscreenPortCanvas::Clone(bool copyContents) const {
  constexpr int16_t kDefaultDepth = 24;
  const int16_t depth = bitmap_.GetBitCount();
  // A bitmap that reports a depth of 0 is cloned at 24 bits. The clone has a scale of 1 whatever
  // this canvas uses.
  auto clone = std::make_unique<ZT_OffscreenPortCanvas>(bounds_, depth != 0 ? depth : kDefaultDepth);
  if (copyContents) {
    // A canvas made by depth has to begin drawing before its port is used.
    clone->BeginDraw();
    CopyImage(clone.get(), {ZT_ZERO_POINT, bounds_.GetSize()});
  }
  return clone;
}

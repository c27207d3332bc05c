/*
 * Keeps a widget's picture in an image and has its outdated part drawn again. invalidate and
 * scroll gather that part in invalid_ and ask Qt for a paint; validate hands its bounding
 * rectangle to the caller's painter, which draws through the port; present copies the image to the
 * widget, so validate has to run first for new content to show. While the painter runs, paintArea_
 * is set, and scroll, validate and prepareImage behave differently then.
 */
#include "platform/gui/surface.h"

#include <QPainter>
#include <cmath>
#include <cstring>

#include "platform/gui/qt_conversions.h"
#include "platform/gui/system_colors.h"

namespace gui {
namespace {

/// How many surfaces are being painted. Qt cannot start a repaint inside another.
int paintDepth = 0;

// Stores just the address of the area, which must therefore outlive it. The slot goes back to
// null, not to its former value, so two scopes on one surface must not nest; validate returns
// early while paintArea_ is set.
class PaintScope {
 public:
  PaintScope(const QRegion*& slot, const QRegion& area) : slot_(slot) {
    slot_ = &area;
    ++paintDepth;
  }
  ~PaintScope() {
    slot_ = nullptr;
    --paintDepth;
  }

 private:
  const QRegion*& slot_;
};

bool isWhole(double value) { return value == std::floor(value); }

void movePixels(QImage& image, const QRect& area, QPoint by) {
  const QRect to = area & area.translated(by);
  const QRect from = to.translated(-by);
  for (int i = 0; i < to.height(); ++i) {
    // Moving down by 10, row 10 receives row 0 and row 20 receives row 10, so the copy runs from
    // the bottom up, or rows would be overwritten before they are read.
    const int row = by.y() > 0 ? to.height() - 1 - i : i;
    auto* destination = reinterpret_cast<QRgb*>(image.scanLine(to.top() + row)) + to.left();
    const auto* source = reinterpret_cast<const QRgb*>(image.constScanLine(from.top() + row)) + from.left();
    std::memmove(destination, source, to.width() * sizeof(QRgb));
  }
}

}  // namespace

double Surface::scale() const { return widget_ ? widget_->devicePixelRatio() : 1; }

bool Surface::fitsWidget() const { return !pixels.isNull() && size_ == widget_->size() && pixels.scale() == scale(); }

void Surface::prepareImage(bool changing) {
  if (!widget_) return;
  if (!fitsWidget()) {
    size_ = widget_->size();
    QImage& image = pixels.native();
    image = QImage(static_cast<int>(std::ceil(size_.width() * scale())),
                   static_cast<int>(std::ceil(size_.height() * scale())),
                   transparent_ ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    image.setDevicePixelRatio(scale());
    image.fill(transparent_ ? QColor(Qt::transparent) : toQt(systemColor(SystemColor::kWindow)));
    // The new image holds nothing but background, so all of it has to be drawn.
    if (!paintArea_) invalidate(widget_->rect(), true);
  }
  if (changing && !paintArea_) widget_->update();
}

void Surface::invalidate(const QRegion& area, bool erase) {
  if (!widget_) return;
  invalid_ += area & widget_->rect();
  erase_ |= erase;
  widget_->update(area);
}

void Surface::scroll(int32_t dx, int32_t dy, const QRect& area) {
  if (!widget_) return;
  const QRect whole = widget_->rect() & area;
  // At a fractional scale the stored pixels do not line up with the moved picture.
  if (!fitsWidget() || paintArea_ || !isWhole(scale())) return invalidate(whole, true);
  movePixels(pixels.native(), QRect(whole.topLeft() * scale(), whole.size() * scale()), QPoint(dx, dy) * scale());
  // Outdated parts move with their pixels: with dy -10, a strip at rows 20 to 29 becomes 10 to 19,
  // and what leaves the area is dropped.
  invalid_ = (invalid_ - whole) + ((invalid_ & whole).translated(dx, dy) & whole);
  invalidate(QRegion(whole) - whole.translated(dx, dy), true);
  widget_->update();
}

void Surface::validate(const Painter& painter) {
  if (!widget_ || paintArea_) return;
  if (!fitsWidget()) {
    invalid_ = widget_->rect();
    erase_ = true;
  }
  if (invalid_.isEmpty()) return;

  // Handlers erase and draw whole rectangles, so that is what they are allowed to touch.
  const QRegion area = std::exchange(invalid_, {}).boundingRect();
  if (!pixels.isNull() && !fitsWidget()) discard();
  const PaintScope painting(paintArea_, area);
  const PortStateGuard guard(*this);
  state() = {.textColor = systemColor(SystemColor::kButtonText), .backgroundColor = systemColor(SystemColor::kWindow)};
  if (transparent_) clear(area);
  painter(fromQt(area.boundingRect()), std::exchange(erase_, false));
  // Gives an opaque widget its background even if the painter drew nothing. The scope is still
  // open, so this does not invalidate the widget again.
  if (!transparent_) prepareImage(false);
}

void Surface::clear(const QRegion& area) {
  if (pixels.isNull()) return;
  QPainter painter(canvasOf(pixels.native()));
  painter.setCompositionMode(QPainter::CompositionMode_Clear);
  painter.fillRect(area.boundingRect(), Qt::transparent);
}

void Surface::present(const QRegion& area) {
  if (!widget_ || pixels.isNull()) return;
  QPainter painter(widget_);
  painter.setClipRegion(area);
  painter.drawImage(0, 0, pixels.native());
}

void Surface::flush() {
  if (widget_ && paintDepth == 0) widget_->repaint();
}

}  // namespace gui

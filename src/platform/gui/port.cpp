/*
 * Draws shapes, text and images with Qt, either into an image or through a painter handed in.
 * Drawing ends in paint(), which picks the target, applies the clips and the origin and runs a
 * lambda; paintMixed() goes in front of it where the mix mode counts. The lambdas read the pen,
 * brush and font from state_, so callers set these first. Lines and polygon corners are shifted to
 * the middles of pixels, and rectangles are pulled in by half the pen, to keep to the pixel rules
 * of the class.
 */
#include "platform/gui/port.h"

#include <QPainter>
#include <QPolygonF>

#include "platform/gui/dense_shapes.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

/// From a pixel's corner to its middle, where strokes run.
constexpr QPointF kHalfPixel(0.5, 0.5);

QPainter::CompositionMode compositionOf(MixMode mode) {
  switch (mode) {
    case MixMode::kNot:
      return QPainter::RasterOp_NotDestination;
    case MixMode::kXor:
      return QPainter::RasterOp_SourceXorDestination;
    case MixMode::kNotXor:
      return QPainter::RasterOp_NotSourceXorDestination;
    case MixMode::kCopy:
      break;
  }
  return QPainter::CompositionMode_SourceOver;
}

QPainter::CompositionMode compositionOf(CopyMode mode) {
  switch (mode) {
    case CopyMode::kAnd:
      return QPainter::RasterOp_SourceAndDestination;
    case CopyMode::kOr:
      return QPainter::RasterOp_SourceOrDestination;
    case CopyMode::kXor:
      return QPainter::RasterOp_SourceXorDestination;
    case CopyMode::kInverted:
      return QPainter::RasterOp_NotSource;
    case CopyMode::kCopy:
      break;
  }
  return QPainter::CompositionMode_SourceOver;
}

Qt::PenStyle styleOf(PenStyle style) {
  switch (style) {
    case PenStyle::kDash:
      return Qt::DashLine;
    case PenStyle::kDot:
      return Qt::DotLine;
    case PenStyle::kDashDot:
      return Qt::DashDotLine;
    case PenStyle::kDashDotDot:
      return Qt::DashDotDotLine;
    case PenStyle::kNone:
      return Qt::NoPen;
    case PenStyle::kSolid:
    // Rectangles and ellipses get their inset from strokeInside whatever the style, so this one
    // needs nothing more.
    case PenStyle::kInsideFrame:
      break;
  }
  return Qt::SolidLine;
}

// Qt would take a width of 0 as a cosmetic pen, one device pixel wide at any scale.
int32_t widthOf(const Pen& pen) { return std::max(pen.width, 1); }

QPen penOf(const Pen& pen) {
  return {toQt(pen.color), double(widthOf(pen)), styleOf(pen.style), Qt::FlatCap, Qt::MiterJoin};
}

QBrush brushOf(const Brush& brush) {
  if (brush.hollow) return Qt::NoBrush;
  return brush.pattern ? QBrush(brush.pattern->native()) : QBrush(toQt(brush.color));
}

/// Where the pen's middle runs so that its stroke stays inside `rect`.
QRectF strokeInside(const Rect& rect, const Pen& pen) {
  // With a width of 1, a rectangle from 0 to 10 is stroked along 0.5 and 9.5, which covers pixels
  // 0 to 9.
  const double half = widthOf(pen) / 2.0;
  return QRectF(toQt(ordered(rect))).adjusted(half, half, -half, -half);
}

QPolygonF polygonOf(std::span<const Point> corners) {
  QPolygonF polygon;
  for (const Point corner : corners) polygon.append(toQt(corner) + kHalfPixel);
  return polygon;
}

void useTools(QPainter& painter, const Port::State& state) {
  painter.setPen(penOf(state.pen));
  painter.setBrush(brushOf(state.brush));
  // Smoothed edges cannot be undone by drawing them again.
  painter.setRenderHint(QPainter::Antialiasing, state.mixMode == MixMode::kCopy);
}

/// The pixels of a level or upright line, without the last one.
QRect straightLine(Point from, Point to, int32_t width) {
  // The start is included and the end is not, in either direction: 2 to 5 covers 2, 3 and 4, while
  // 5 to 2 covers 3, 4 and 5.
  const auto span = [](int32_t start, int32_t end) {
    return std::pair(start < end ? start : end + 1, std::abs(end - start));
  };
  if (from.y == to.y) {
    // An even width puts its extra pixel above: at y 10, width 2 covers rows 9 and 10, and width 3
    // covers 9 to 11.
    const auto [left, length] = span(from.x, to.x);
    return {left, from.y - width / 2, length, width};
  }
  const auto [top, length] = span(from.y, to.y);
  return {from.x - width / 2, top, width, length};
}

}  // namespace

double Port::scale() const { return image_ ? image_->scale() : 1; }

int Port::save() {
  saved_.push_back(state_);
  return static_cast<int>(saved_.size());
}

void Port::restore(int level) {
  // Levels count from 1. One that was already restored is out of range and ignored.
  if (level < 1 || level > std::ssize(saved_)) return;
  state_ = saved_[level - 1];
  // Later saves go too: after three saves, restore(1) brings back the first and empties the stack.
  saved_.resize(level - 1);
}

void Port::intersectClip(const Rect& area) {
  Region clip(area);
  // The clip is kept without the origin: with the origin at x 10, an area starting at 15 is stored
  // as starting at 5. Moving the origin later leaves the clip where it is.
  clip.translate(-state_.origin.x, -state_.origin.y);
  if (state_.clip) clip.intersect(*state_.clip);
  state_.clip = clip;
}

void Port::paint(const std::function<void(QPainter&)>& draw) {
  prepareImage(true);
  std::optional<QPainter> onImage;
  // This painter lasts for one call, so the image is free to be read between drawings.
  if (image_ && !image_->isNull()) onImage.emplace(canvasOf(image_->native()));
  QPainter* painter = onImage ? &*onImage : painter_;
  // A null image with no painter to fall back on, or an inactive painter, makes the drawing a
  // silent no-op.
  if (!painter || !painter->isActive()) return;

  painter->save();
  // Both clips are in untranslated coordinates, so they must be set before the translation below.
  if (const QRegion* area = paintArea()) painter->setClipRegion(*area);
  if (state_.clip)
    painter->setClipRegion(state_.clip->native(), painter->hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
  painter->translate(-toQt(state_.origin));
  draw(*painter);
  painter->restore();
}

void Port::paintMixed(const std::function<void(QPainter&)>& draw) {
  // Paper cannot be read back, so what mixes with it is left out.
  if (isPrinter_ && state_.mixMode != MixMode::kCopy) return;
  paint([&](QPainter& painter) {
    if (!isPrinter_) painter.setCompositionMode(compositionOf(state_.mixMode));
    draw(painter);
  });
}

void Port::setPixel(Point point, Color color) { fill(Rect::at(point, {1, 1}), {color}); }

// A port without an image cannot be read and answers white.
Color Port::pixel(Point point) {
  prepareImage(false);
  return image_ ? image_->pixel({point.x - state_.origin.x, point.y - state_.origin.y}) : kWhite;
}

void Port::lineTo(Point to) {
  const Point from = std::exchange(state_.position, to);
  // Besides drawing nothing, this keeps the division for halfStep from dividing by zero.
  if (from == to) return;
  const bool isStraight = from.x == to.x || from.y == to.y;
  paintMixed([&](QPainter& painter) {
    // Filling whole pixels keeps these lines sharp and gives the exact ends that straightLine
    // works out.
    if (isStraight && styleOf(state_.pen.style) == Qt::SolidLine) {
      painter.fillRect(straightLine(from, to, widthOf(state_.pen)), toQt(state_.pen.color));
      return;
    }
    // Half a step back, the stroke covers the first pixel whole and the last one not at all.
    const QPointF run = toQt(to) - toQt(from);
    // The longer axis moves by half a pixel: for a run of (10, 5) the half step is (0.5, 0.25), so
    // a line from (0, 0) is drawn from (0, 0.25) to (10, 5.25).
    const QPointF halfStep = run / (2 * std::max(std::abs(run.x()), std::abs(run.y())));
    painter.setPen(penOf(state_.pen));
    painter.drawLine(QLineF(toQt(from), toQt(to)).translated(kHalfPixel - halfStep));
  });
}

void Port::drawRectangle(const Rect& rect) {
  paintMixed([&](QPainter& painter) {
    const int32_t border = state_.pen.style == PenStyle::kNone ? 0 : widthOf(state_.pen);
    // Only the part within the border is filled, so that with a mode such as kXor the border's
    // pixels are not changed twice. A rectangle 10 wide with a pen of 2 leaves 6; one that the
    // border uses up is invalid and skipped.
    const QRect inside = toQt(ordered(rect)).adjusted(border, border, -border, -border);
    if (inside.isValid()) painter.fillRect(inside, brushOf(state_.brush));
    painter.setPen(penOf(state_.pen));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(strokeInside(rect, state_.pen));
  });
}

void Port::drawRoundedRectangle(const Rect& rect, Size corner) {
  paintMixed([&](QPainter& painter) {
    useTools(painter, state_);
    painter.drawRoundedRect(strokeInside(rect, state_.pen), corner.width / 2.0, corner.height / 2.0);
  });
}

void Port::drawEllipse(const Rect& rect) {
  paintMixed([&](QPainter& painter) {
    useTools(painter, state_);
    painter.drawEllipse(strokeInside(rect, state_.pen));
  });
}

void Port::drawPolygon(std::span<const Point> corners, FillRule rule) {
  paintMixed([&](QPainter& painter) {
    useTools(painter, state_);
    QPainterPath outline;
    outline.addPolygon(polygonOf(corners));
    outline.closeSubpath();
    // The rules differ where the outline crosses itself: a five-pointed star drawn in one stroke
    // keeps an empty middle with kAlternate and is filled with kWinding.
    outline.setFillRule(rule == FillRule::kWinding ? Qt::WindingFill : Qt::OddEvenFill);
    if (!state_.brush.hollow) fillShape(painter, outline, painter.brush());
    if (state_.pen.style != PenStyle::kNone) strokeShape(painter, outline, painter.pen());
  });
}

void Port::drawPolyline(std::span<const Point> corners) {
  paintMixed([&](QPainter& painter) {
    useTools(painter, state_);
    QPainterPath line;
    line.addPolygon(polygonOf(corners));
    if (state_.pen.style != PenStyle::kNone) strokeShape(painter, line, painter.pen());
  });
}

// Goes straight to paint() and so ignores the mix mode, unlike the overload for regions. setPixel
// and the text background rely on this one.
void Port::fill(const Rect& rect, const Brush& brush) {
  paint([&](QPainter& painter) { painter.fillRect(toQt(ordered(rect)), brushOf(brush)); });
}

void Port::fill(const Region& region, const Brush& brush) {
  paintMixed([&](QPainter& painter) {
    // The rectangles of a QRegion do not overlap, so a mode that depends on the old pixels meets
    // each one once.
    for (const QRect& part : region.native()) painter.fillRect(part, brushOf(brush));
  });
}

// With thickness 1, a region of 10 by 10 loses its inner 8 by 8 and 36 pixels are filled, the
// corners once each.
void Port::frame(const Region& region, const Brush& brush, int32_t thickness) {
  Region inside = region;
  inside.inset(thickness, thickness);
  Region border = region;
  border.subtract(inside);
  fill(border, brush);
}

void Port::invert(const Rect& rect) {
  const PortStateGuard guard(*this);
  // White flips the colour bits under kXor, so a second call restores the picture. The region
  // overload is needed here because it honours the mix mode.
  state_.mixMode = MixMode::kXor;
  fill(Region(rect), {kWhite});
}

void Port::drawFocusRect(const Rect& rect) {
  // Under kXor the black pixels of this checkerboard change nothing and the white ones invert,
  // which gives the dots.
  Image dots({2, 2}, kBlack);
  dots.setPixel({0, 0}, kWhite);
  dots.setPixel({1, 1}, kWhite);
  const PortStateGuard guard(*this);
  state_.mixMode = MixMode::kXor;
  frame(Region(rect), {.pattern = std::make_shared<const Image>(dots)}, 1);
}

void Port::drawText(Point corner, std::u16string_view text) {
  const Font& font = state_.font;
  if (state_.textBackground == TextBackground::kOpaque) {
    fill(Rect::at(corner, {font.width(text), font.cellHeight()}), {state_.backgroundColor});
  }
  const QFont native = font.native();
  paint([&](QPainter& painter) {
    painter.setFont(native);
    painter.setPen(toQt(state_.textColor));
    // Qt places text by its baseline: a corner at y 20 and an ascent of 12 give 32.
    painter.drawText(corner.x, corner.y + font.ascent(), toQtLines(text, {.singleLine = true}));
  });
}

void Port::drawText(const Rect& box, std::u16string_view text, const TextFormat& format) {
  const QFont font = state_.font.native();
  const int flags = toQtFlags(format);
  QString lines = toQtLines(text, format);
  // Shortened with the font and the mnemonic flag of the drawing itself, so that the measured
  // width matches what appears.
  if (format.endEllipsis)
    lines = QFontMetrics(font).elidedText(lines, Qt::ElideRight, box.width(), flags & Qt::TextShowMnemonic);
  paint([&](QPainter& painter) {
    painter.setFont(font);
    painter.setPen(toQt(state_.textColor));
    painter.setBackground(toQt(state_.backgroundColor));
    painter.setBackgroundMode(state_.textBackground == TextBackground::kOpaque ? Qt::OpaqueMode : Qt::TransparentMode);
    painter.drawText(toQt(ordered(box)), flags, lines);
  });
}

void Port::drawImage(const Image& image, const Rect& source, const Rect& destination, CopyMode mode, double opacity) {
  if (image.isNull() || source.isEmpty()) return;
  // A copy of its own, in case the image is the one that is drawn on.
  const QImage pixels = image.native();
  // The source is given in logical units, but Qt wants stored pixels: 10 by 10 at an image scale
  // of 2 reads 20 by 20.
  const QRectF from(QPointF(source.left, source.top) * image.scale(), QSizeF(toQt(source.size())) * image.scale());
  // Compared in stored pixels, so an image of scale 2 drawn at its logical size on a port of scale
  // 2 is not stretched.
  const bool isStretched = from.size() != QSizeF(toQt(destination.size())) * scale();
  paint([&](QPainter& painter) {
    // On a printer the mode is left out and the image is drawn as a plain copy.
    if (!isPrinter_) painter.setCompositionMode(compositionOf(mode));
    painter.setOpacity(opacity);
    // Smoothing would blend neighbouring pixels and spoil the bits that the other modes combine.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, isStretched && mode == CopyMode::kCopy);
    painter.drawImage(toQt(ordered(destination)), pixels, from);
  });
}

}  // namespace gui

/*
 * Draws recorded paths, text and images with a single QPainter that stays open on the image as
 * long as the VectorPainter lives. The overloads of toQt() turn paths, transforms and pen settings
 * into Qt's types, and fillShape() or strokeShape() then puts the shapes on the image. The clip
 * carries over from call to call, while each drawing call sets its own composition mode. Text and
 * images change more of the painter's state, and so they save and restore it. Outside those two
 * calls, coordinates are the image's own pixels.
 */
#include "platform/gui/vector_painter.h"

#include <QPainter>
#include <QPainterPath>
#include <array>

#include "platform/gui/dense_shapes.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

/// By the number of the mix.
constexpr std::array<QPainter::CompositionMode, 16> kCompositions = {
    QPainter::RasterOp_ClearDestination,        QPainter::RasterOp_NotSourceAndNotDestination,
    QPainter::RasterOp_NotSourceAndDestination, QPainter::RasterOp_NotSource,
    QPainter::RasterOp_SourceAndNotDestination, QPainter::RasterOp_NotDestination,
    QPainter::RasterOp_SourceXorDestination,    QPainter::RasterOp_NotSourceOrNotDestination,
    QPainter::RasterOp_SourceAndDestination,    QPainter::RasterOp_NotSourceXorDestination,
    QPainter::CompositionMode_Destination,      QPainter::RasterOp_NotSourceOrDestination,
    QPainter::CompositionMode_SourceOver,       QPainter::RasterOp_SourceOrNotDestination,
    QPainter::RasterOp_SourceOrDestination,     QPainter::RasterOp_SetDestination,
};

// The remainder keeps the index inside the table, whatever number a cast has put into the BitMix.
// Copying is SourceOver and not a raster operation, so translucent colours still blend.
QPainter::CompositionMode compositionOf(BitMix mix) { return kCompositions[static_cast<size_t>(mix) % 16]; }
QPointF toQt(PointF point) { return {point.x, point.y}; }
// QTransform takes the two factors of x first, then the two of y, hence yx before xy.
QTransform toQt(const Transform& t) { return {t.xx, t.yx, t.xy, t.yy, t.dx, t.dy}; }

QPainterPath toQt(const Path& path, FillRule rule) {
  QPainterPath outline;
  outline.setFillRule(rule == FillRule::kWinding ? Qt::WindingFill : Qt::OddEvenFill);
  for (const PathStep& step : path) {
    switch (step.kind) {
      case PathStep::Kind::kMove:
        outline.moveTo(toQt(step.end));
        break;
      case PathStep::Kind::kLine:
        outline.lineTo(toQt(step.end));
        break;
      case PathStep::Kind::kCurve:
        outline.cubicTo(toQt(step.firstControl), toQt(step.secondControl), toQt(step.end));
        break;
      case PathStep::Kind::kClose:
        outline.closeSubpath();
        break;
    }
  }
  return outline;
}

Qt::PenStyle toQt(PenStyle style) {
  // Indexed by the number of the style, so the entries must stay in the order of PenStyle, and a
  // new style needs one here.
  constexpr std::array kStyles = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                  Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
  return kStyles[static_cast<size_t>(style)];
}

Qt::PenCapStyle toQt(LineCap cap) {
  if (cap == LineCap::kRound) return Qt::RoundCap;
  return cap == LineCap::kSquare ? Qt::SquareCap : Qt::FlatCap;
}

Qt::PenJoinStyle toQt(LineJoin join) {
  if (join == LineJoin::kRound) return Qt::RoundJoin;
  return join == LineJoin::kBevel ? Qt::BevelJoin : Qt::MiterJoin;
}

}  // namespace

// The matrix product, with `next` on the left. This one's offset goes through `next` as a point
// would. Doubling and then moving by 10 takes x = 3 to 16; moving by 10 and then doubling makes
// the offset 20 and takes it to 26.
Transform Transform::then(const Transform& next) const {
  const PointF origin = next.map({dx, dy});
  return {next.xx * xx + next.xy * yx,
          next.yx * xx + next.yy * yx,
          next.xx * xy + next.xy * yy,
          next.yx * xy + next.yy * yy,
          origin.x,
          origin.y};
}

Region pathRegion(const Path& path, FillRule rule, const Rect& area) {
  const QPainterPath outline = toQt(path, rule);
  // Where denseRegion() gives no region, the curves are flattened into one polygon, whose corners
  // are rounded to whole pixels. That way doesn't look at `area`, so its result may reach beyond
  // it.
  if (const auto region = denseRegion(outline, toQt(area))) return Region(*region);
  return Region(insideOf(outline.toFillPolygon().toPolygon(), outline.fillRule()));
}

VectorPainter::VectorPainter(Image& image) : painter_(std::make_unique<QPainter>(canvasOf(image.native()))) {}
// Defined here because the header only declares QPainter, which unique_ptr must know in full to
// delete it. That also ends the painting.
VectorPainter::~VectorPainter() = default;

void VectorPainter::setClip(const Region& clip) { painter_->setClipRegion(clip.native()); }

void VectorPainter::fill(const Path& path, const Brush& brush, FillRule rule, BitMix mix) {
  // Leaves before anything is converted. Otherwise a pattern takes precedence over the colour.
  if (brush.hollow) return;
  painter_->setCompositionMode(compositionOf(mix));
  fillShape(*painter_, toQt(path, rule),
            brush.pattern ? QBrush(brush.pattern->native()) : QBrush(gui::toQt(brush.color)));
}

void VectorPainter::stroke(const Path& path, const Stroke& stroke, BitMix mix) {
  if (stroke.style == PenStyle::kNone) return;
  painter_->setCompositionMode(compositionOf(mix));
  strokeShape(*painter_, toQt(path, FillRule::kAlternate),
              {gui::toQt(stroke.color), stroke.width, toQt(stroke.style), toQt(stroke.cap), toQt(stroke.join)});
}

// Each step applies to the coordinates before the earlier ones do, so letters are stretched along
// the baseline first, then turned, then moved to the start. With start (100, 50), angle 90 and
// stretch 2, the point (5, 0) becomes (10, 0), then (0, 10), and lands at (100, 60).
void VectorPainter::drawText(const TextRun& run, std::u16string_view text) {
  painter_->save();
  painter_->setCompositionMode(QPainter::CompositionMode_SourceOver);
  painter_->setFont(run.font.native());
  painter_->setPen(gui::toQt(run.color));
  painter_->translate(toQt(run.start));
  painter_->rotate(run.angle);
  painter_->scale(run.stretch, 1);
  // FreeType renders no letters that are very much wider than high, or the other way round, and Qt would crash.
  constexpr double kMostStretch = 16;
  // Both limits, 0.0625 and 16, still draw as text. Anything else, zero and negative stretches
  // included, is filled as an outline under the same transform.
  if (run.stretch >= 1 / kMostStretch && run.stretch <= kMostStretch) {
    painter_->drawText(QPointF(), gui::toQt(text));
  } else {
    QPainterPath outline;
    outline.addText(QPointF(), run.font.native(), gui::toQt(text));
    fillShape(*painter_, outline, gui::toQt(run.color));
  }
  painter_->restore();
}

void VectorPainter::drawImage(const Image& image, const Transform& placement, BitMix mix, double opacity) {
  if (image.isNull()) return;
  painter_->save();
  painter_->setCompositionMode(compositionOf(mix));
  painter_->setOpacity(opacity);
  // Smoothing makes colours that lie between those of neighbouring pixels, which only a copy can
  // bear. Between black and white it may give 128, and 128 AND 127 is 0, not a darker grey.
  painter_->setRenderHint(QPainter::SmoothPixmapTransform, mix == BitMix::kCopy);
  // Replaces the painter's transform. The clip stays where it was set, in pixels of the target.
  painter_->setTransform(toQt(placement));
  painter_->drawImage(QPointF(), image.native());
  painter_->restore();
}

}  // namespace gui

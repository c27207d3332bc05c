/*
 * Paints shapes, and leaves those with very many sides in a row to a row-by-row filler of its own
 * instead of Qt. fillShape(), strokeShape() and denseRegion() first ask isDense(). For a dense
 * shape, forEachRow() turns the outline into spans one unit high, which are either painted or
 * collected into a region. A stroke is first converted into outlines, part by part. All of this
 * stops when the shape's DrawingTime is over, and the remaining rows or parts are then left out.
 */
#include "platform/gui/dense_shapes.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "platform/gui/drawing_time.h"

namespace gui {
namespace {

/// For each shape.
constexpr double kMostSeconds = 1;

/// A part of a shape's outline. Upright ones, and those that leave the painted area, count too.
struct Side {
  double top;
  double bottom;
  double x;  ///< At the top.
  // Change of x for each unit of y.
  double slope;
  // 1 where the outline runs down, -1 where it runs up.
  int direction;
};

// In the painter's own coordinates, so the rows and columns used here are units of the shape and
// not pixels of the device. Rounded outwards, to keep those that are cut by the edge.
QRect paintedArea(const QPainter& painter) {
  const QRectF all = painter.transform().inverted().mapRect(QRectF(painter.viewport()));
  return (painter.hasClipping() ? all.intersected(painter.clipBoundingRect()) : all).toAlignedRect();
}

/// The first of the rows, or columns, whose middle lies at or behind the position.
int firstFrom(double position, int first, int end) {
  // 2.5 gives 2, whose middle it hits, and 2.6 gives 3. Clamping comes before the cast, since a
  // far position would not fit an int.
  return static_cast<int>(std::clamp(std::ceil(position - 0.5), double(first), double(end)));
}

/// Whether the rows have so many sides that Qt would take long.
bool isDense(const QPainterPath& shape, const QRect& area) {
  constexpr int kFewSides = 32;
  if (shape.elementCount() <= kFewSides || area.isEmpty()) return false;
  const int end = area.top() + area.height();
  // Holds by how much the number of sides changes at each row, so a side costs two steps however
  // high it is. The additional entry takes the ends at the bottom edge.
  std::vector<int64_t> changes(area.height() + 1);
  for (int i = 1; i < shape.elementCount(); ++i) {
    // Neighbouring elements count as sides, even the control points of curves and the jumps
    // between outlines. The result is an estimate.
    const auto [top, bottom] = std::minmax({shape.elementAt(i - 1).y, shape.elementAt(i).y});
    // A side wholly above or below the area has both ends clamped to the same row and cancels
    // itself out.
    ++changes[firstFrom(top, area.top(), end) - area.top()];
    --changes[firstFrom(bottom, area.top(), end) - area.top()];
  }
  double sides = 0;
  double squares = 0;
  for (int64_t row = 0, crossed = 0; row < area.height(); ++row) {
    crossed += changes[row];
    sides += double(crossed);
    squares += double(crossed) * double(crossed);
  }
  // Compares the average number of sides, weighted by the sides themselves, with 32. Ten rows of
  // 40 give 16000 against 12800 and are dense, while ten rows of 30 give 9000 against 9600 and are
  // not. Crowded rows weigh more: a hundred rows of 2 and one of 100 are dense as well.
  return squares > kFewSides * sides;
}

std::vector<Side> sidesOf(const QPainterPath& shape) {
  std::vector<Side> sides;
  for (const QPolygonF& outline : shape.toSubpathPolygons()) {
    for (qsizetype i = 0; i < outline.size(); ++i) {
      const QPointF from = outline[i];
      // The last point is joined to the first, because filling closes open outlines.
      const QPointF to = outline[i + 1 < outline.size() ? i + 1 : 0];
      // A level side never crosses the middle of a row, and its slope would divide by zero.
      if (from.y() == to.y()) continue;
      const bool isDown = from.y() < to.y();
      const QPointF top = isDown ? from : to;
      const QPointF bottom = isDown ? to : from;
      sides.push_back({top.y(), bottom.y(), top.x(), (bottom.x() - top.x()) / (bottom.y() - top.y()), isDown ? 1 : -1});
    }
  }
  // forEachRow() relies on this order to take up sides in a single pass.
  std::ranges::sort(sides, {}, &Side::top);
  return sides;
}

/// Calls `use` with what lies inside the shape of each row. Where sides are crossed is noted by column, so that their
/// order does not matter.
template <class Use>
void forEachRow(const QPainterPath& shape, const QRect& area, const DrawingTime& time, Use use) {
  const std::vector<Side> sides = sidesOf(shape);
  const int end = area.left() + area.width();
  const bool isWinding = shape.fillRule() == Qt::WindingFill;
  std::vector<int> turns(area.width() + 1);
  std::vector<Side> crossed;
  QList<QRect> spans;
  auto next = sides.begin();
  for (int y = area.top(); y < area.top() + area.height() && !time.isOver(); ++y) {
    const double middle = y + 0.5;
    // A side counts from its top up to, but not including, its bottom. Where two sides meet
    // exactly on a middle, the one that ends there is dropped and the one that starts there is
    // taken.
    for (; next != sides.end() && next->top <= middle; ++next) crossed.push_back(*next);
    if (crossed.empty()) continue;
    std::ranges::fill(turns, 0);
    std::erase_if(crossed, [&](const Side& side) {
      if (side.bottom <= middle) return true;
      // A side left of the area is noted in the first column and still counts for all columns
      // after it. One to the right lands in the additional last entry, which the loop over the
      // columns does not read.
      turns[firstFrom(side.x + (middle - side.top) * side.slope, area.left(), end) - area.left()] += side.direction;
      return false;
    });
    spans.clear();
    int start = area.left();
    bool wasInside = false;
    // With +1 in column 2 and -1 in column 5, columns 2 to 4 are inside and give a span of width
    // 3. Each crossing adds or takes 1, so an odd sum means an odd number of crossings, which is
    // what the odd-even rule asks. The sum may be negative, hence the test against 0.
    for (int x = area.left(), sum = 0; x < end; ++x) {
      sum += turns[x - area.left()];
      const bool isInside = isWinding ? sum != 0 : sum % 2 != 0;
      if (isInside && !wasInside) start = x;
      if (!isInside && wasInside) spans.append({start, y, x - start, 1});
      wasInside = isInside;
    }
    // The shape goes on beyond the right edge, so no column has closed this span.
    if (wasInside) spans.append({start, y, end - start, 1});
    use(spans);
  }
}

void fillRows(QPainter& painter, const QPainterPath& shape, const QBrush& brush, const DrawingTime& time) {
  painter.save();
  painter.setPen(Qt::NoPen);
  painter.setBrush(brush);
  // Smoothed edges of adjoining rows could show as faint lines between them.
  painter.setRenderHint(QPainter::Antialiasing, false);
  forEachRow(shape, paintedArea(painter), time, [&](const QList<QRect>& spans) { painter.drawRects(spans); });
  painter.restore();
}

/// In parts, since an outline takes many times the memory of its line.
void strokeRows(QPainter& painter, const QPainterPath& shape, const QPen& pen, const DrawingTime& time) {
  constexpr int kMostElements = 10'000;
  const QPainterPathStroker stroker(pen);
  QPainterPath part;
  for (int i = 0; i < shape.elementCount() && !time.isOver(); ++i) {
    const QPainterPath::Element element = shape.elementAt(i);
    if (element.isMoveTo()) part.moveTo(element);
    if (element.isLineTo()) part.lineTo(element);
    if (element.isCurveTo()) {
      // Qt stores a curve as three elements, the first control point and then two more, so the
      // next two belong to this one.
      part.cubicTo(element, shape.elementAt(i + 1), shape.elementAt(i + 2));
      i += 2;
    }
    if (part.elementCount() < kMostElements && i + 1 < shape.elementCount()) continue;
    QPainterPath outline = stroker.createStroke(part);
    // The outline of a line overlaps itself where the line crosses or turns, and the odd-even rule
    // would leave holes there.
    outline.setFillRule(Qt::WindingFill);
    fillRows(painter, outline, pen.brush(), time);
    // The next part starts where this one stopped, so a line that is cut in the middle goes on
    // without a gap.
    const QPointF end = part.currentPosition();
    part = QPainterPath(end);
  }
}

/// Qt makes all dashes of a line before it paints the first.
bool hasTooManyDashes(const QPainterPath& shape, const QPen& pen) {
  constexpr double kMostDashes = 5000;
  const QList<qreal> pattern = pen.dashPattern();
  // Qt gives the pattern in pen widths, so the sum is scaled to units of the shape. Pens thinner
  // than 1 count as 1.
  const double period = std::accumulate(pattern.begin(), pattern.end(), 0.0) * std::max(pen.widthF(), 1.0);
  const double dashes = double(pattern.size()) / 2;
  double length = 0;
  for (int i = 1; i < shape.elementCount(); ++i) {
    const QPointF step = QPointF(shape.elementAt(i)) - QPointF(shape.elementAt(i - 1));
    length += std::hypot(step.x(), step.y());
  }
  // Multiplied out, so that an empty pattern does not divide by zero. A pattern of 4 and 2 at
  // width 1 repeats every 6 units with one dash each time, so the limit is a length of 30000.
  return length * dashes > kMostDashes * period;
}

}  // namespace

void fillShape(QPainter& painter, const QPainterPath& shape, const QBrush& brush) {
  if (!isDense(shape, paintedArea(painter))) return painter.fillPath(shape, brush);
  fillRows(painter, shape, brush, DrawingTime(kMostSeconds));
}

void strokeShape(QPainter& painter, const QPainterPath& shape, QPen pen) {
  // Comes first, because both ways of stroking below would make the dashes.
  if (pen.style() != Qt::SolidLine && hasTooManyDashes(shape, pen)) pen.setStyle(Qt::SolidLine);
  if (!isDense(shape, paintedArea(painter))) return painter.strokePath(shape, pen);
  // Among so many lines, nobody sees how they are joined, and round joins have many sides of their own.
  pen.setJoinStyle(Qt::BevelJoin);
  strokeRows(painter, shape, pen, DrawingTime(kMostSeconds));
}

// No value means that the shape is not dense and nothing was computed. An empty region is a real
// answer.
std::optional<QRegion> denseRegion(const QPainterPath& shape, const QRect& area) {
  if (!isDense(shape, area)) return std::nullopt;
  QList<QRect> all;
  forEachRow(shape, area, DrawingTime(kMostSeconds), [&](const QList<QRect>& spans) { all += spans; });
  QRegion region;
  // setRects() requires rectangles that are sorted by row and column and do not overlap.
  // forEachRow() delivers them so, from top to bottom and from left to right.
  region.setRects(all.data(), static_cast<int>(all.size()));
  return region;
}

}  // namespace gui

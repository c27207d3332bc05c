#include "platform/gui/region.h"

#include <cmath>
#include <cstdlib>

#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

/// Combines the region with its copies up to `distance` steps to either side: their overlap for a
/// positive distance, their union for a negative one.
QRegion sweep(QRegion region, QPoint step, int32_t distance) {
  for (int32_t i = 0; i < std::abs(distance) && !region.isEmpty(); ++i) {
    const QRegion before = region.translated(-step);
    const QRegion after = region.translated(step);
    region = distance > 0 ? region & before & after : region | before | after;
  }
  return region;
}

enum class Side { kAbove, kBelow };

/// What of a polygon lies on one side of a row. Edges that run back along the row enclose nothing.
QPolygon cutOff(const QPolygon& polygon, int row, Side side) {
  const auto isKept = [&](QPoint corner) { return side == Side::kAbove ? corner.y() <= row : corner.y() >= row; };
  QPolygon kept;
  QPoint last = polygon.isEmpty() ? QPoint() : polygon.last();
  for (const QPoint corner : polygon) {
    if (isKept(corner) != isKept(last)) {
      const double share = (double(row) - last.y()) / (double(corner.y()) - last.y());
      kept.append({static_cast<int>(std::lround(last.x() + share * (double(corner.x()) - last.x()))), row});
    }
    if (isKept(corner)) kept.append(corner);
    last = corner;
  }
  return kept;
}

}  // namespace

Region::Region() : Region(QRegion()) {}
Region::Region(const Rect& rect) : Region(QRegion(toQt(ordered(rect)))) {}
Region::Region(const QRegion& native) : native_(std::make_unique<QRegion>(native)) {}
Region::Region(const Region& other) : Region(*other.native_) {}
Region::~Region() = default;

QRegion insideOf(QPolygon outline, Qt::FillRule rule) {
  // Qt makes nothing of polygons with many more rows, and loses memory over these and over those without height.
  constexpr int kFarthestRow = 1 << 15;
  outline = cutOff(cutOff(outline, kFarthestRow, Side::kAbove), -kFarthestRow, Side::kBelow);
  return outline.boundingRect().height() > 1 ? QRegion(outline, rule) : QRegion();
}

Region Region::polygon(std::span<const Point> corners) {
  QPolygon outline;
  for (const Point corner : corners) outline.append(toQt(corner));
  return Region(insideOf(outline, Qt::OddEvenFill));
}

Region& Region::operator=(const Region& other) {
  *native_ = *other.native_;
  return *this;
}

bool Region::isEmpty() const { return native_->isEmpty(); }
Rect Region::bounds() const { return isEmpty() ? Rect{} : fromQt(native_->boundingRect()); }
bool Region::contains(Point point) const { return native_->contains(toQt(point)); }
bool Region::intersects(const Rect& rect) const { return native_->intersects(toQt(ordered(rect))); }
bool Region::operator==(const Region& other) const { return native_->xored(*other.native_).isEmpty(); }

void Region::unite(const Region& other) { *native_ |= *other.native_; }
void Region::intersect(const Region& other) { *native_ &= *other.native_; }
void Region::subtract(const Region& other) { *native_ -= *other.native_; }
void Region::translate(int32_t dx, int32_t dy) { native_->translate(dx, dy); }
void Region::inset(int32_t dx, int32_t dy) { *native_ = sweep(sweep(*native_, {1, 0}, dx), {0, 1}, dy); }

}  // namespace gui

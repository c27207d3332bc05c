#include "platform/gui/region.h"

#include <QPolygon>
#include <QRegion>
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

}  // namespace

Region::Region() : Region(QRegion()) {}
Region::Region(const Rect& rect) : Region(QRegion(toQt(ordered(rect)))) {}
Region::Region(const QRegion& native) : native_(std::make_unique<QRegion>(native)) {}
Region::Region(const Region& other) : Region(*other.native_) {}
Region::~Region() = default;

Region Region::polygon(std::span<const Point> corners) {
  QPolygon outline;
  for (const Point corner : corners) outline.append(toQt(corner));
  return Region(QRegion(outline));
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

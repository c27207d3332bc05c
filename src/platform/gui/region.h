// An area of any shape. A value; different regions may be used on different threads.
#pragma once

#include <memory>
#include <span>

#include "platform/gui/types.h"

class QRegion;

namespace gui {

class Region {
 public:
  Region();
  explicit Region(const Rect& rect);
  explicit Region(const QRegion& native);
  Region(const Region& other);
  Region& operator=(const Region& other);
  ~Region();

  /// The inside by the alternate rule.
  static Region polygon(std::span<const Point> corners);

  bool isEmpty() const;
  Rect bounds() const;  ///< All 0 for an empty region.
  bool contains(Point point) const;
  bool intersects(const Rect& rect) const;
  bool operator==(const Region& other) const;

  void unite(const Region& other);
  void intersect(const Region& other);
  void subtract(const Region& other);
  void translate(int32_t dx, int32_t dy);
  /// Moves every edge inward by these amounts, or outward when they are negative.
  void inset(int32_t dx, int32_t dy);

  const QRegion& native() const { return *native_; }

 private:
  std::unique_ptr<QRegion> native_;
};

}  // namespace gui

// An area of any shape in the framework's coordinates: update areas, clips and outlines. A value;
// different regions may be used on different threads.
#pragma once

#include "framework/geometry/rect.h"
#include "platform/gui/region.h"

class ZT_Region {
 public:
  ZT_Region() = default;
  // Deliberately implicit, so that a rectangle can stand wherever a region is expected, for
  // example on the right of += or in Union.
  ZT_Region(const ZT_Rect& rect) : region_(gui::Rect(rect)) {}
  ZT_Region(int32_t left, int32_t top, int32_t right, int32_t bottom) : ZT_Region(ZT_Rect(left, top, right, bottom)) {}
  ZT_Region(const ZT_Point& leftTop, const ZT_Size& size) : ZT_Region(ZT_Rect(leftTop, size)) {}
  explicit ZT_Region(const gui::Region& region) : region_(region) {}

  // The rectangle becomes a temporary region through the converting constructor, and that replaces
  // the old area whole; nothing of the earlier shape is merged in.
  void Set(const ZT_Rect& rect) { *this = rect; }
  void Set(int32_t left, int32_t top, int32_t right, int32_t bottom) { Set(ZT_Rect(left, top, right, bottom)); }
  void Set(const ZT_Point& leftTop, const ZT_Size& size) { Set(ZT_Rect(leftTop, size)); }
  void MakeEmpty() { Set(ZT_ZERO_RECT); }

  // Like the other named operations below, this changes the region in place. The binary operators
  // are the ones that leave their operands alone.
  void Intersect(const ZT_Region& other) { region_.intersect(other.region_); }
  void Union(const ZT_Region& other) { region_.unite(other.region_); }
  void Difference(const ZT_Region& other) { region_.subtract(other.region_); }
  void Offset(int32_t dh, int32_t dv) { region_.translate(dh, dv); }
  void Offset(const ZT_Point& by) { Offset(by.h(), by.v()); }
  void Inset(int32_t dh, int32_t dv) { region_.inset(dh, dv); }
  void Inset(const ZT_Point& by) { Inset(by.h(), by.v()); }

  ZT_Region& operator+=(const ZT_Region& other);
  ZT_Region& operator-=(const ZT_Region& other);
  ZT_Region& operator+=(const ZT_Point& by);
  // Moves the area back by negating the point and reusing +=, so a shift by (3, 4) is undone by
  // subtracting (3, 4).
  ZT_Region& operator-=(const ZT_Point& by) { return *this += -by; }
  // Works on a copy, so neither operand changes.
  ZT_Region operator+(const ZT_Region& other) const { return ZT_Region(*this) += other; }
  ZT_Region operator-(const ZT_Region& other) const { return ZT_Region(*this) -= other; }
  ZT_Region operator+(const ZT_Point& by) const { return ZT_Region(*this) += by; }
  ZT_Region operator-(const ZT_Point& by) const { return ZT_Region(*this) -= by; }
  /// Regions are equal when they cover the same pixels.
  bool operator==(const ZT_Region&) const = default;

  bool IsEmpty() const { return region_.isEmpty(); }
  // Judges the bounding box alone; the shape inside it plays no part.
  bool IsValid() const { return Bounds().IsValid(); }
  bool Contains(const ZT_Point& point) const { return region_.contains(point); }
  /// True when any part of the rectangle lies in the region.
  bool Contains(const ZT_Rect& rect) const { return region_.intersects(rect); }
  // The bounding box can be larger than the area: an L-shaped region has points in its bounds for
  // which Contains is false.
  ZT_Rect Bounds() const { return ZT_Rect(region_.bounds()); }
  int16_t Width() const { return Bounds().Width(); }
  int16_t Height() const { return Bounds().Height(); }

  // The reference shows later changes to this region and must not outlive it.
  const gui::Region& GetRegion() const { return region_; }
  const gui::Region& GetPlatformRegion() const { return region_; }

 private:
  gui::Region region_;
};

extern const ZT_Region ZT_ZERO_REGION;
/// The whole 16-bit plane.
extern const ZT_Region ZT_WIDE_OPEN_REGION;

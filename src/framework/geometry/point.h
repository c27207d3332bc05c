// A position, in 16 or in 32 bits. Plain values whose arithmetic wraps. The vertical coordinate is
// stored first, but every constructor and setter takes the horizontal one first.
#pragma once

#include <cstdint>

#include "framework/geometry/size.h"

enum class ZT_VHSelector { kVertical, kHorizontal };

// A pair of coordinates that may hold any value of its width. Results of the arithmetic pass
// through the 64-bit constructor, which is the one place where they are cut down to Coordinate.
template <class Coordinate>
class ZT_BasicPoint {
 public:
  constexpr ZT_BasicPoint() = default;
  // Taking 64 bits lets callers pass sums that no longer fit; the cast keeps the low bits, so
  // 40000 becomes -25536 in a 16-bit point.
  constexpr ZT_BasicPoint(int64_t h, int64_t v) : v_(static_cast<Coordinate>(v)), h_(static_cast<Coordinate>(h)) {}
  constexpr explicit ZT_BasicPoint(gui::Point point) : ZT_BasicPoint(point.x, point.y) {}
  constexpr operator gui::Point() const { return {h_, v_}; }

  constexpr Coordinate h() const { return h_; }
  constexpr Coordinate v() const { return v_; }
  constexpr Coordinate operator[](ZT_VHSelector which) const { return which == ZT_VHSelector::kVertical ? v_ : h_; }
  constexpr Coordinate& operator[](ZT_VHSelector which) { return which == ZT_VHSelector::kVertical ? v_ : h_; }

  constexpr void Set(int64_t h, int64_t v) { *this = {h, v}; }
  constexpr void Set(const ZT_BasicPoint& other) { *this = other; }
  constexpr void SetH(int64_t h) { Set(h, v_); }
  constexpr void SetV(int64_t v) { Set(h_, v); }
  constexpr void MakeEmpty() { Set(0, 0); }
  // The sums are formed in 64 bits because dh and dv are, and wrap only on being stored.
  constexpr void Offset(int64_t dh, int64_t dv) { Set(h_ + dh, v_ + dv); }

  constexpr bool operator==(const ZT_BasicPoint&) const = default;
  // An ordering holds only when it holds for both coordinates.
  constexpr bool operator>=(const ZT_BasicPoint& b) const { return h_ >= b.h_ && v_ >= b.v_; }
  // Two points can be unordered: for (1, 5) and (2, 3) all four comparisons are false. So !(a <=
  // b) does not mean a > b, and operator< is no fit for std::sort or the keys of a std::map.
  constexpr bool operator>(const ZT_BasicPoint& b) const { return h_ > b.h_ && v_ > b.v_; }
  constexpr bool operator<=(const ZT_BasicPoint& b) const { return b >= *this; }
  constexpr bool operator<(const ZT_BasicPoint& b) const { return b > *this; }

  // The lowest value has no positive counterpart and stays itself: -(-32768) wraps back to -32768
  // in 16 bits.
  constexpr ZT_BasicPoint operator-() const { return ZT_BasicPoint() - *this; }
  // Widening one operand first is what makes wrapping defined: INT32_MAX + 1 in 32 bits would be
  // undefined behaviour, while here it is computed exactly and then cut to INT32_MIN.
  constexpr ZT_BasicPoint operator+(const ZT_BasicPoint& b) const { return {int64_t{h_} + b.h_, int64_t{v_} + b.v_}; }
  constexpr ZT_BasicPoint operator-(const ZT_BasicPoint& b) const { return {int64_t{h_} - b.h_, int64_t{v_} - b.v_}; }
  constexpr ZT_BasicPoint operator*(const ZT_BasicPoint& b) const { return {int64_t{h_} * b.h_, int64_t{v_} * b.v_}; }
  // Divides each coordinate by its counterpart, rounding towards zero, so -7 / 2 is -3. Neither
  // coordinate of b may be 0.
  constexpr ZT_BasicPoint operator/(const ZT_BasicPoint& b) const { return {int64_t{h_} / b.h_, int64_t{v_} / b.v_}; }
  constexpr ZT_BasicPoint& operator+=(const ZT_BasicPoint& b) { return *this = *this + b; }
  constexpr ZT_BasicPoint& operator-=(const ZT_BasicPoint& b) { return *this = *this - b; }
  constexpr ZT_BasicPoint& operator*=(const ZT_BasicPoint& b) { return *this = *this * b; }
  constexpr ZT_BasicPoint& operator/=(const ZT_BasicPoint& b) { return *this = *this / b; }
  constexpr ZT_BasicPoint& operator+=(const ZT_BasicSize<Coordinate>& size) {
    // Width goes with h and height with v, as the constructor expects, although v is stored first.
    return *this += ZT_BasicPoint(size.Width(), size.Height());
  }
  constexpr ZT_BasicPoint& operator-=(const ZT_BasicSize<Coordinate>& size) {
    return *this -= ZT_BasicPoint(size.Width(), size.Height());
  }

 private:
  Coordinate v_ = 0;
  Coordinate h_ = 0;
};

using ZT_Point = ZT_BasicPoint<int16_t>;
using ZT_LongPoint = ZT_BasicPoint<int32_t>;

inline constexpr ZT_Point ZT_ZERO_POINT;
inline constexpr ZT_LongPoint ZT_ZERO_LONG_POINT;

// A rectangle, in 16 or in 32 bits. Plain values whose arithmetic wraps. For the tests of
// containment the right and bottom edges belong to it; for drawing they do not.
#pragma once

#include <algorithm>
#include <type_traits>

#include "framework/geometry/point.h"

// Two corners, kept as given: nothing here forces left <= right or top <= bottom except a call to
// MakeValid. Inverted rectangles are therefore ordinary values, and code that needs ordered edges
// has to check IsValid or call MakeValid.
template <class Coordinate>
class ZT_BasicRect {
 public:
  using Point = ZT_BasicPoint<Coordinate>;
  using Size = ZT_BasicSize<Coordinate>;

  constexpr ZT_BasicRect() = default;
  constexpr ZT_BasicRect(int64_t left, int64_t top, int64_t right, int64_t bottom)
      : leftTop_(left, top), rightBottom_(right, bottom) {}
  constexpr ZT_BasicRect(const Point& leftTop, const Point& rightBottom)
      : leftTop_(leftTop), rightBottom_(rightBottom) {}
  // The right edge is left plus width, with no 1 taken off. The sum wraps: in 16 bits, left 32000
  // and width 1000 give right -32536, and the rectangle is inverted.
  constexpr ZT_BasicRect(const Point& leftTop, const Size& size)
      : leftTop_(leftTop), rightBottom_(leftTop + Point(size.Width(), size.Height())) {}
  constexpr explicit ZT_BasicRect(const gui::Rect& rect) : ZT_BasicRect(rect.left, rect.top, rect.right, rect.bottom) {}
  constexpr operator gui::Rect() const { return {left(), top(), right(), bottom()}; }

  constexpr Coordinate left() const { return leftTop_.h(); }
  constexpr Coordinate top() const { return leftTop_.v(); }
  constexpr Coordinate right() const { return rightBottom_.h(); }
  constexpr Coordinate bottom() const { return rightBottom_.v(); }
  // Negative for an inverted rectangle, and wrapped when the distance does not fit: from -20000 to
  // 20000 a 16-bit width is -25536.
  constexpr Coordinate Width() const { return (rightBottom_ - leftTop_).h(); }
  constexpr Coordinate Height() const { return (rightBottom_ - leftTop_).v(); }
  constexpr Point GetLeftTop() const { return leftTop_; }
  constexpr Point GetRightBottom() const { return rightBottom_; }
  constexpr Size GetSize() const { return {Width(), Height()}; }

  constexpr void Set(int64_t left, int64_t top, int64_t right, int64_t bottom) { *this = {left, top, right, bottom}; }
  constexpr void Set(const Point& leftTop, const Point& rightBottom) { *this = {leftTop, rightBottom}; }
  constexpr void Set(const gui::Rect& rect) { *this = ZT_BasicRect(rect); }
  // Moves this edge alone, so the width changes and the edges may end up crossed; Offset moves the
  // whole rectangle.
  constexpr void SetLeft(int64_t left) { leftTop_.SetH(left); }
  constexpr void SetTop(int64_t top) { leftTop_.SetV(top); }
  constexpr void SetRight(int64_t right) { rightBottom_.SetH(right); }
  constexpr void SetBottom(int64_t bottom) { rightBottom_.SetV(bottom); }

  constexpr bool operator==(const ZT_BasicRect&) const = default;
  // Works edge by edge and is not a union: (0, 0, 10, 10) + (1, 2, 3, 4) is (1, 2, 13, 14).
  constexpr ZT_BasicRect operator+(const ZT_BasicRect& b) const {
    return {leftTop_ + b.leftTop_, rightBottom_ + b.rightBottom_};
  }
  constexpr ZT_BasicRect operator-(const ZT_BasicRect& b) const {
    return {leftTop_ - b.leftTop_, rightBottom_ - b.rightBottom_};
  }
  constexpr ZT_BasicRect operator*(const ZT_BasicRect& b) const {
    return {leftTop_ * b.leftTop_, rightBottom_ * b.rightBottom_};
  }
  // All four edges of b must differ from 0, so a rectangle that starts at the origin cannot be a
  // divisor.
  constexpr ZT_BasicRect operator/(const ZT_BasicRect& b) const {
    return {leftTop_ / b.leftTop_, rightBottom_ / b.rightBottom_};
  }
  // The point serves for both corners, so adding it moves the rectangle and keeps its size.
  // Multiplying scales from the origin and so moves it as well: (1, 2, 3, 4) * (2, 3) is (2, 6, 6,
  // 12).
  constexpr ZT_BasicRect operator+(const Point& p) const { return *this + ZT_BasicRect(p, p); }
  constexpr ZT_BasicRect operator-(const Point& p) const { return *this - ZT_BasicRect(p, p); }
  constexpr ZT_BasicRect operator*(const Point& p) const { return *this * ZT_BasicRect(p, p); }
  constexpr ZT_BasicRect operator/(const Point& p) const { return *this / ZT_BasicRect(p, p); }
  constexpr ZT_BasicRect& operator+=(const ZT_BasicRect& b) { return *this = *this + b; }
  constexpr ZT_BasicRect& operator-=(const ZT_BasicRect& b) { return *this = *this - b; }
  constexpr ZT_BasicRect& operator*=(const ZT_BasicRect& b) { return *this = *this * b; }
  constexpr ZT_BasicRect& operator/=(const ZT_BasicRect& b) { return *this = *this / b; }
  constexpr ZT_BasicRect& operator+=(const Point& p) { return *this = *this + p; }
  constexpr ZT_BasicRect& operator-=(const Point& p) { return *this = *this - p; }
  constexpr ZT_BasicRect& operator*=(const Point& p) { return *this = *this * p; }
  constexpr ZT_BasicRect& operator/=(const Point& p) { return *this = *this / p; }

  constexpr void Offset(const Point& by) { *this += by; }
  constexpr void Offset(int64_t dh, int64_t dv) { Offset(Point(dh, dv)); }

  /// `margins` holds one distance for each side.
  constexpr void Expand(const ZT_BasicRect& margins) {
    // Left and top are subtracted and right and bottom added, so positive margins push every side
    // outwards: (10, 10, 20, 20) with (1, 2, 3, 4) becomes (9, 8, 23, 24).
    Set(leftTop_ - margins.leftTop_, rightBottom_ + margins.rightBottom_);
  }
  constexpr void Expand(const Point& by) { Expand(ZT_BasicRect(by, by)); }
  constexpr void Expand(int64_t dh, int64_t dv) { Expand(Point(dh, dv)); }
  // Subtracting from the all-zero rectangle negates the four margins, which turns Expand into its
  // opposite.
  constexpr void Inset(const ZT_BasicRect& margins) { Expand(ZT_BasicRect() - margins); }
  constexpr void Inset(const Point& by) { Expand(-by); }
  /// A 16-bit rectangle shrinks whichever way up it is.
  constexpr void Inset(int64_t dh, int64_t dv) {
    // Only the vertical order is looked at, and only in this overload; the forms that take a point
    // or margins use the signs as given. With top 10, bottom 0 and dv 3, the distance becomes -3,
    // which gives top 7 and bottom 3.
    const bool flipped = std::is_same_v<Coordinate, int16_t> && top() > bottom();
    Inset(Point(dh, flipped ? -dv : dv));
  }

  /// Only (0, 0, 0, 0) is empty: it stands for "no rectangle".
  constexpr bool IsEmpty() const { return *this == ZT_BasicRect(); }
  // Edges that coincide still count as valid, so the all-zero rectangle is both empty and valid.
  constexpr bool IsValid() const { return leftTop_ <= rightBottom_; }
  constexpr void MakeEmpty() { *this = ZT_BasicRect(); }
  constexpr void MakeValid() {
    // The four values are worked out before Set stores any of them, so no edge is read after it
    // has changed. (0, 10, 20, 0) becomes (0, 0, 20, 10).
    Set(std::min(left(), right()), std::min(top(), bottom()), std::max(left(), right()), std::max(top(), bottom()));
  }

  // Both comparisons need both coordinates to hold, so an inverted rectangle contains no point.
  constexpr bool Contains(const Point& point) const { return leftTop_ <= point && point <= rightBottom_; }
  constexpr bool Contains(const ZT_BasicRect& other) const {
    return leftTop_ <= other.leftTop_ && other.rightBottom_ <= rightBottom_;
  }
  /// Becomes the overlap. Without one it is left inverted and the answer is false.
  constexpr bool Intersect(const ZT_BasicRect& other) {
    // Takes the inner edge on each side: (0, 0, 10, 10) and (5, 5, 20, 20) give (5, 5, 10, 10).
    // The old edges are overwritten even when the answer is false, so a caller who still needs
    // them keeps a copy.
    Set(std::max(left(), other.left()), std::max(top(), other.top()), std::min(right(), other.right()),
        std::min(bottom(), other.bottom()));
    return IsValid();
  }

 private:
  Point leftTop_;
  Point rightBottom_;
};

using ZT_Rect = ZT_BasicRect<int16_t>;
using ZT_LongRect = ZT_BasicRect<int32_t>;

// Equal to a default rectangle, and thus the value for which IsEmpty answers true.
inline constexpr ZT_Rect ZT_ZERO_RECT;

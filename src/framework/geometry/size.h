// A width and a height, in 16 or in 32 bits. Plain values whose arithmetic wraps.
#pragma once

#include <cstdint>

#include "platform/gui/types.h"

// Coordinate is the type a side is stored in. The operators compute in 64 bits and let the
// constructor narrow the result, so both widths share one rule for overflow.
template <class Coordinate>
class ZT_BasicSize {
 public:
  constexpr ZT_BasicSize() = default;
  // Takes 64-bit sides so that a sum or product arrives whole before the cast wraps it. In 16
  // bits, 32767 + 1 is stored as -32768.
  constexpr ZT_BasicSize(int64_t width, int64_t height)
      : width_(static_cast<Coordinate>(width)), height_(static_cast<Coordinate>(height)) {}
  constexpr explicit ZT_BasicSize(gui::Size size) : ZT_BasicSize(size.width, size.height) {}
  constexpr operator gui::Size() const { return {width_, height_}; }

  constexpr Coordinate Width() const { return width_; }
  constexpr Coordinate Height() const { return height_; }
  constexpr void Set(int64_t width, int64_t height) { *this = {width, height}; }
  constexpr void SetWidth(int64_t width) { Set(width, height_); }
  constexpr void SetHeight(int64_t height) { Set(width_, height); }

  constexpr bool operator==(const ZT_BasicSize&) const = default;
  // Sizes are ordered by how easily they fit: a >= b says that a fits into b.
  constexpr bool operator>=(const ZT_BasicSize& b) const { return b.width_ >= width_ && b.height_ >= height_; }
  constexpr bool operator<=(const ZT_BasicSize& b) const { return b >= *this; }
  // Defined as "not <=", which is not the usual strict order. For 10 by 5 and 5 by 10 neither fits
  // into the other, so both > and < are true; for equal sizes both are false. Don't sort by these
  // operators.
  constexpr bool operator>(const ZT_BasicSize& b) const { return !(*this <= b); }
  constexpr bool operator<(const ZT_BasicSize& b) const { return !(*this >= b); }

  // The lowest value has no positive counterpart and stays as it is: -32768 in 16 bits gives
  // 32768, which wraps back.
  constexpr ZT_BasicSize operator-() const { return ZT_BasicSize() - *this; }
  constexpr ZT_BasicSize operator+(const ZT_BasicSize& b) const {
    return {int64_t{width_} + b.width_, int64_t{height_} + b.height_};
  }
  constexpr ZT_BasicSize operator-(const ZT_BasicSize& b) const {
    return {int64_t{width_} - b.width_, int64_t{height_} - b.height_};
  }
  // Multiplies side by side, and wraps too: 300 * 200 is 60000, stored in 16 bits as -5536.
  constexpr ZT_BasicSize operator*(const ZT_BasicSize& b) const {
    return {int64_t{width_} * b.width_, int64_t{height_} * b.height_};
  }
  // Divides side by side and drops the fraction towards zero, so -7 / 2 gives -3. Neither side of
  // the divisor may be zero.
  constexpr ZT_BasicSize operator/(const ZT_BasicSize& b) const {
    return {int64_t{width_} / b.width_, int64_t{height_} / b.height_};
  }
  constexpr ZT_BasicSize& operator+=(const ZT_BasicSize& b) { return *this = *this + b; }
  constexpr ZT_BasicSize& operator-=(const ZT_BasicSize& b) { return *this = *this - b; }
  constexpr ZT_BasicSize& operator*=(const ZT_BasicSize& b) { return *this = *this * b; }
  constexpr ZT_BasicSize& operator/=(const ZT_BasicSize& b) { return *this = *this / b; }

 private:
  Coordinate width_ = 0;
  Coordinate height_ = 0;
};

using ZT_Size = ZT_BasicSize<int16_t>;
using ZT_LongSize = ZT_BasicSize<int32_t>;

inline constexpr ZT_Size ZT_ZERO_SIZE;

// Helpers for any rectangle type that has the members left, top, right and bottom.
#pragma once

#include <cstdint>

template <typename Rectangle>
constexpr void setRect(Rectangle* rectangle, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  rectangle->left = left;
  rectangle->top = top;
  rectangle->right = right;
  rectangle->bottom = bottom;
}

template <typename Rectangle>
constexpr bool emptyRect(const Rectangle& rectangle) {
  return rectangle.left >= rectangle.right || rectangle.top >= rectangle.bottom;
}

/// Carries a coordinate from one range into another. An empty range maps to the other's start.
constexpr int32_t mapCoordinate(int64_t value, int64_t fromStart, int64_t fromEnd, int64_t toStart, int64_t toEnd) {
  const int64_t extent = fromEnd - fromStart;
  if (extent == 0) return static_cast<int32_t>(toStart);
  return static_cast<int32_t>(toStart + ((value - fromStart) * (toEnd - toStart) + extent / 2) / extent);
}

/// Gives `result` the place in the frame `to` that `rectangle` has in the frame `from`.
template <typename Rectangle>
constexpr void mapRect(Rectangle* result, const Rectangle& rectangle, const Rectangle& from, const Rectangle& to) {
  const auto x = [&](int64_t value) { return mapCoordinate(value, from.left, from.right, to.left, to.right); };
  const auto y = [&](int64_t value) { return mapCoordinate(value, from.top, from.bottom, to.top, to.bottom); };
  setRect(result, x(rectangle.left), y(rectangle.top), x(rectangle.right), y(rectangle.bottom));
}

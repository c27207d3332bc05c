// Plain values shared by everything that draws or handles input. Lengths are logical pixels: the
// screen's scale factor is applied below this layer.
#pragma once

#include <algorithm>
#include <cstdint>

namespace gui {

struct Point {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const Point&) const = default;
};

struct Size {
  int32_t width = 0;
  int32_t height = 0;

  bool operator==(const Size&) const = default;
};

/// The right and bottom edges lie outside the rectangle.
struct Rect {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;

  static constexpr Rect at(Point corner, Size size) {
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
  }
  constexpr int32_t width() const { return right - left; }
  constexpr int32_t height() const { return bottom - top; }
  constexpr Size size() const { return {width(), height()}; }
  constexpr bool isEmpty() const { return right <= left || bottom <= top; }
  bool operator==(const Rect&) const = default;
};

/// The same corners, with left before right and top before bottom.
constexpr Rect ordered(const Rect& rect) {
  return {std::min(rect.left, rect.right), std::min(rect.top, rect.bottom), std::max(rect.left, rect.right),
          std::max(rect.top, rect.bottom)};
}

struct Color {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;

  bool operator==(const Color&) const = default;
};

inline constexpr Color kBlack{0, 0, 0};
inline constexpr Color kWhite{255, 255, 255};

enum class Alignment { kLeft, kCenter, kRight };
enum class Orientation { kHorizontal, kVertical };

}  // namespace gui

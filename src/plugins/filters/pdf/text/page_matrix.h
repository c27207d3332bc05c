// How the coordinates of a content lie on its page.
#pragma once

#include <cmath>

struct PagePoint {
  double x = 0;
  double y = 0;
};

struct PageMatrix {
  static PageMatrix shift(double x, double y) { return {1, 0, 0, 1, x, y}; }

  PagePoint apply(PagePoint p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
  PagePoint origin() const { return {e, f}; }
  /// How much larger things become.
  double scale() const { return std::sqrt(std::abs(a * d - b * c)); }

  double a = 1;
  double b = 0;
  double c = 0;
  double d = 1;
  double e = 0;
  double f = 0;
};

/// Applies the left one first.
inline PageMatrix operator*(const PageMatrix& m, const PageMatrix& n) {
  return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
          m.c * n.b + m.d * n.d, m.e * n.a + m.f * n.c + n.e, m.e * n.b + m.f * n.d + n.f};
}

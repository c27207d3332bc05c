/*
 * Builds and reads polygons as plain point lists. Only PolyAddPoint thins out what it is given;
 * PolyAppend and PolyClose add their points unchanged.
 */
#include "plugins/sdk/canvas/polygon.h"

namespace {

// Compares the two halves of the cross product of a-b and b-c. Coordinates become double first, as
// an int32_t difference could overflow.
bool areInLine(gui::Point a, gui::Point b, gui::Point c) {
  const auto distance = [](int32_t from, int32_t to) { return static_cast<double>(to) - from; };
  return distance(a.x, b.x) * distance(b.y, c.y) == distance(a.y, b.y) * distance(b.x, c.x);
}

}  // namespace

CanvasResult PolyGetPoint(const CanvasPolygon& polygon, size_t index, gui::Point* point) {
  if (index >= polygon.size()) return CanvasResult::kIndexOutOfRange;
  *point = polygon[index];
  return CanvasResult::kOk;
}

void PolyAddPoint(CanvasPolygon& polygon, gui::Point point) {
  if (!polygon.empty() && polygon.back() == point) return;
  // Adding (9, 0) after (0, 0) and (5, 0) drops the middle point.
  if (polygon.size() >= 2 && areInLine(polygon[polygon.size() - 2], polygon.back(), point)) polygon.pop_back();
  polygon.push_back(point);
}

void PolyAppend(CanvasPolygon& polygon, CanvasPolygon other) {
  polygon.insert(polygon.end(), other.begin(), other.end());
}

CanvasResult PolyClose(CanvasPolygon& polygon) {
  if (polygon.empty()) return CanvasResult::kFailed;
  polygon.push_back(polygon.front());
  return CanvasResult::kOk;
}

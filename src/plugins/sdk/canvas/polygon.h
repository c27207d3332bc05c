// Polygons as picture formats build them, a point at a time.
#pragma once

#include "plugins/sdk/canvas/canvas.h"

using CanvasPolygon = std::vector<gui::Point>;

CanvasResult PolyGetPoint(const CanvasPolygon& polygon, size_t index, gui::Point* point);
/// Ignores a repeated point, and lengthens the last side when the point lies in line with it.
void PolyAddPoint(CanvasPolygon& polygon, gui::Point point);
void PolyAppend(CanvasPolygon& polygon, CanvasPolygon other);
/// Appends the first point again; fails when there is none.
CanvasResult PolyClose(CanvasPolygon& polygon);

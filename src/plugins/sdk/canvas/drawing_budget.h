// Keeps a small, crafted file from painting a large canvas without end.
#pragma once

#include "plugins/sdk/canvas/canvas.h"
#include "plugins/sdk/canvas/drawing_patience.h"
#include "plugins/sdk/canvas/polygon.h"

class DrawingBudget {
 public:
  /// Counts the part of the area that lies on the canvas. False once the drawing is to end.
  bool spend(const tCanvas& canvas, const gui::Rect& area) {
    constexpr int64_t kMostWork = int64_t{1} << 33;
    constexpr int64_t kOperation = 1024;
    constexpr size_t kUsualBytes = 50;
    const int64_t width = std::min(area.right, canvas.width) - std::max(area.left, 0);
    const int64_t height = std::min(area.bottom, canvas.height) - std::max(area.top, 0);
    spent_ += kOperation + std::max<int64_t>(width, 0) * std::max<int64_t>(height, 0);
    return spent_ <= kMostWork && !patience_.isOverAfter(kUsualBytes);
  }

  static gui::Rect boundsOf(const CanvasPolygon& corners) {
    if (corners.empty()) return {};
    gui::Rect bounds{corners[0].x, corners[0].y, corners[0].x + 1, corners[0].y + 1};
    for (const gui::Point& corner : corners) {
      bounds = {std::min(bounds.left, corner.x), std::min(bounds.top, corner.y), std::max(bounds.right, corner.x + 1),
                std::max(bounds.bottom, corner.y + 1)};
    }
    return bounds;
  }

 private:
  int64_t spent_ = 0;
  DrawingPatience patience_;
};

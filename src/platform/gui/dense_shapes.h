// Shapes whose rows are crossed by very many sides, such as the charts of long measurements. Painting them with Qt
// takes time that grows with the square of the sides, and all the dashes of a line at once.
#pragma once

#include <QPainterPath>
#include <QPen>
#include <QRegion>
#include <optional>

namespace gui {

/// Does what QPainter::fillPath does, in time that grows with the sides alone. Edges of dense shapes are not smoothed.
void fillShape(QPainter& painter, const QPainterPath& shape, const QBrush& brush);
/// The same for QPainter::strokePath. A line with too many dashes to tell apart becomes solid.
void strokeShape(QPainter& painter, const QPainterPath& shape, QPen pen);
/// What of the area lies inside a dense shape; nothing for any other one, which Qt turns into a region quickly.
std::optional<QRegion> denseRegion(const QPainterPath& shape, const QRect& area);

}  // namespace gui

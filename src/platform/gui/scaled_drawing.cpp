#include "platform/gui/scaled_drawing.h"

#include <QPainter>

namespace gui {

void drawScaled(Port& port, Point corner, double factor, const std::function<void(Port&)>& draw) {
  port.paint([&](QPainter& painter) {
    painter.translate(corner.x, corner.y);
    painter.scale(factor, factor);
    // Otherwise a line that has become thinner than a pixel may vanish.
    painter.setRenderHint(QPainter::Antialiasing);
    Port scaled(painter, port.isPrinter());
    scaled.state().textBackground = TextBackground::kTransparent;
    draw(scaled);
  });
}

}  // namespace gui

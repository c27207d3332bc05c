/*
 * Moves a rubber band to the wanted rectangle before showing it, so it does not flash elsewhere
 * first.
 */
#include "platform/gui/drag_outline.h"

#include <QRubberBand>

#include "platform/gui/qt_conversions.h"

namespace gui {

DragOutline::DragOutline() : Widget(std::make_unique<QRubberBand>(QRubberBand::Rectangle), nullptr) {}

void DragOutline::showAt(const Rect& area) {
  native()->setGeometry(toQt(area));
  setVisible(true);
}

}  // namespace gui

// The parts of controls that a port draws in the desktop's style.
#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

#include "platform/gui/application.h"
#include "platform/gui/port.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/system_colors.h"

namespace gui {
namespace {

// Right and bottom edges are exclusive, so for a right of 10 the strip runs from 9 to 10, inside
// the rectangle.
Rect stripAlong(Rect rect, Edge edge) {
  if (edge == Edge::kLeft) rect.right = rect.left + 1;
  if (edge == Edge::kTop) rect.bottom = rect.top + 1;
  if (edge == Edge::kRight) rect.left = rect.right - 1;
  if (edge == Edge::kBottom) rect.top = rect.bottom - 1;
  return rect;
}

}  // namespace

void Port::drawButton(const Rect& rect, bool pushed) {
  // The style leaves the rounded corners untouched.
  fill(rect, {systemColor(SystemColor::kButtonFace)});

  // The palette and the style below need an application object.
  ensureApplication();
  QStyleOptionButton option;
  option.rect = toQt(ordered(rect));
  option.state = QStyle::State_Enabled | QStyle::State_Active | (pushed ? QStyle::State_Sunken : QStyle::State_Raised);
  option.palette = QApplication::palette();
  // Without this the colours would follow the palette's current group, and the button could look
  // inactive.
  option.palette.setCurrentColorGroup(QPalette::Active);
  paint([&](QPainter& painter) {
    QApplication::style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &option, &painter);
  });
}

void Port::drawEdge(const Rect& rect, Edge edge, Relief relief) {
  // Light comes from the top left: a raised part has its left and top bright, and a sunken one its
  // right and bottom.
  const bool facesLight = (edge == Edge::kLeft || edge == Edge::kTop) == (relief == Relief::kRaised);
  fill(stripAlong(rect, edge), {systemColor(facesLight ? SystemColor::kButtonHighlight : SystemColor::kButtonShadow)});
}

}  // namespace gui

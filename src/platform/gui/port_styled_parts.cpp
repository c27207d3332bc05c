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

void drawPart(Port& port, QStyle::PrimitiveElement part, const Rect& rect, QStyle::State state, bool enabled) {
  ensureApplication();
  QStyleOptionButton option;
  option.rect = toQt(ordered(rect));
  option.state = state.setFlag(QStyle::State_Enabled, enabled) | QStyle::State_Active;
  option.palette = QApplication::palette();
  option.palette.setCurrentColorGroup(enabled ? QPalette::Active : QPalette::Disabled);
  port.paint([&](QPainter& painter) { QApplication::style()->drawPrimitive(part, &option, &painter); });
}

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
  drawPart(*this, QStyle::PE_PanelButtonCommand, rect, pushed ? QStyle::State_Sunken : QStyle::State_Raised, true);
}

void Port::drawCheckBox(const Rect& rect, bool checked, bool enabled) {
  drawPart(*this, QStyle::PE_IndicatorCheckBox, rect, checked ? QStyle::State_On : QStyle::State_Off, enabled);
}

void Port::drawRadioButton(const Rect& rect, bool checked, bool enabled) {
  drawPart(*this, QStyle::PE_IndicatorRadioButton, rect, checked ? QStyle::State_On : QStyle::State_Off, enabled);
}

void Port::drawEdge(const Rect& rect, Edge edge, Relief relief) {
  const bool facesLight = (edge == Edge::kLeft || edge == Edge::kTop) == (relief == Relief::kRaised);
  fill(stripAlong(rect, edge), {systemColor(facesLight ? SystemColor::kButtonHighlight : SystemColor::kButtonShadow)});
}

}  // namespace gui

// Conversions between this layer's values and Qt's. For source files that use Qt themselves.
#pragma once

#include <QColor>
#include <QImage>
#include <QPolygon>
#include <QRect>
#include <QRegion>
#include <QString>
#include <string_view>

#include "platform/gui/application.h"
#include "platform/gui/cursor.h"
#include "platform/gui/font.h"
#include "platform/gui/types.h"

namespace gui {

inline QPoint toQt(Point point) { return {point.x, point.y}; }
inline QSize toQt(Size size) { return {size.width, size.height}; }
inline QRect toQt(const Rect& rect) { return {rect.left, rect.top, rect.width(), rect.height()}; }
inline QColor toQt(Color color) { return {color.red, color.green, color.blue}; }
inline QString toQt(std::u16string_view text) {
  return QString(reinterpret_cast<const QChar*>(text.data()), static_cast<qsizetype>(text.size()));
}
inline Qt::AlignmentFlag toQt(Alignment alignment) {
  if (alignment == Alignment::kCenter) return Qt::AlignHCenter;
  return alignment == Alignment::kRight ? Qt::AlignRight : Qt::AlignLeft;
}
Qt::CursorShape toQt(Cursor cursor);

/// The flags and the text that lay `text` out in `format`.
int toQtFlags(const TextFormat& format);
QString toQtLines(std::u16string_view text, const TextFormat& format);

/// What every painter on an image is opened with. Opening one reads the application, which another thread may be about
/// to start.
inline QImage* canvasOf(QImage& image) {
  ensureApplication();
  return &image;
}

/// The inside of a closed outline, within as many rows as any picture has.
QRegion insideOf(QPolygon outline, Qt::FillRule rule);

inline Point fromQt(QPoint point) { return {point.x(), point.y()}; }
inline Size fromQt(QSize size) { return {size.width(), size.height()}; }
inline Rect fromQt(const QRect& rect) { return Rect::at(fromQt(rect.topLeft()), fromQt(rect.size())); }
inline Color fromQt(const QColor& color) {
  return {static_cast<uint8_t>(color.red()), static_cast<uint8_t>(color.green()), static_cast<uint8_t>(color.blue())};
}

}  // namespace gui

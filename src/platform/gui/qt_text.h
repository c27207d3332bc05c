// Text between the system, whose line break is CR, and Qt's editors. For source files that use Qt themselves.
#pragma once

#include "platform/gui/qt_conversions.h"

class QLineEdit;

namespace gui {

inline QString toQtText(std::u16string_view text) { return toQt(text).replace("\r\n", "\n").replace('\r', '\n'); }

inline std::u16string fromQtText(QString text) {
  text.replace("\r\n", "\r");
  for (QChar& unit : text) {
    if (unit == '\n' || unit == QChar::ParagraphSeparator || unit == QChar::LineSeparator) unit = QChar('\r');
  }
  return text.toStdU16String();
}

/// Qt keeps the line breaks of what the user pastes there.
void keepToOneLine(QLineEdit& field);

}  // namespace gui

/*
 * Asks Qt how far a notch scrolls, answering at least one line, even before the application has
 * started.
 */
#include "platform/gui/wheel.h"

#include <QApplication>
#include <algorithm>

#include "platform/gui/application.h"

namespace gui {

int32_t wheelScrollLines() { return isApplicationStarted() ? std::max(QApplication::wheelScrollLines(), 1) : 1; }

}  // namespace gui

// Letters that take more than one key, such as those with accents. Qt would put them together as soon as it reads the
// keys, and hand over the letter at once, past all that keeps the other keys in order or has them wait. So the keys
// travel one by one here, and become a letter where the text is.
#pragma once

#include <QtGui/qevent.h>

class QWidget;

namespace gui {

/// Whether this is the case. An input method of the user's choice has the keys before they come here.
bool composesKeys();
/// Whether it types nothing by itself, but changes the next one.
bool isDeadKey(const QKeyEvent& key);
/// To be called for each key that a text is given. True when it was part of a letter.
bool composeKey(QWidget& text, const QKeyEvent& key);

}  // namespace gui

// Turns Qt's input events into Messages. Their window and native event are left for the caller.
#pragma once

#include <QtCore/qnamespace.h>

#include <chrono>

#include "platform/gui/message.h"

class QInputEvent;
class QKeyEvent;
class QMouseEvent;
class QSinglePointEvent;
class QWidget;

namespace gui {

uint16_t keyStateOf(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons);

/// On the clock of this program, also when the event has waited since.
std::chrono::steady_clock::time_point whenMade(const QInputEvent& event);

/// kKeyDown, kSysKeyDown or kKeyUp. Letters come in upper case; a key without a code is 0.
Message keyMessage(const QKeyEvent& event);
/// The characters that the key types, if any.
std::u16string typedText(const QKeyEvent& event);

/// The position is relative to `widget`, or to the screen when that is null.
Message pointerMessage(MessageCode code, const QSinglePointEvent& event, const QWidget* widget);
/// kNone for buttons beyond the usual three.
Message mouseMessage(const QMouseEvent& event, const QWidget* widget);
bool isMouseEvent(const QEvent& event);

}  // namespace gui

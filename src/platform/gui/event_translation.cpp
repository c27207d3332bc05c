/*
 * Builds Messages from Qt's key and pointer events, and puts the time of an event on this
 * program's steady clock. The key code and the typed text come from one table of named keys, so
 * the two agree on keys such as Enter and the arrows. A mouse event gets its code first, and then
 * shares the handling of positions and key state with other pointer events. Nothing is kept
 * between calls.
 */
#include "platform/gui/event_translation.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWidget>
#include <algorithm>

#include "platform/gui/input.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

struct NamedKey {
  int native;
  Key key;
  bool isCharacter;
};

// Two Qt keys may share one code: Backtab gives kKeyTab, and Enter gives kKeyReturn. With
// isCharacter the code itself is the typed character, whatever text Qt supplies; without it the
// key types nothing.
constexpr NamedKey kNamedKeys[] = {
    {Qt::Key_Backspace, kKeyBackspace, true},
    {Qt::Key_Tab, kKeyTab, true},
    {Qt::Key_Backtab, kKeyTab, true},
    {Qt::Key_Return, kKeyReturn, true},
    {Qt::Key_Enter, kKeyReturn, true},
    {Qt::Key_Escape, kKeyEscape, true},
    {Qt::Key_Shift, kKeyShift, false},
    {Qt::Key_Control, kKeyControl, false},
    {Qt::Key_Alt, kKeyAlt, false},
    {Qt::Key_Print, kKeyPrintScreen, false},
    {Qt::Key_Left, kKeyLeft, false},
    {Qt::Key_Right, kKeyRight, false},
    {Qt::Key_Up, kKeyUp, false},
    {Qt::Key_Down, kKeyDown, false},
    {Qt::Key_Home, kKeyHome, false},
    {Qt::Key_End, kKeyEnd, false},
    {Qt::Key_PageUp, kKeyPageUp, false},
    {Qt::Key_PageDown, kKeyPageDown, false},
    {Qt::Key_Insert, kKeyInsert, false},
    {Qt::Key_Delete, kKeyDelete, false},
};

const NamedKey* findNamedKey(const QKeyEvent& event) {
  const NamedKey* found = std::ranges::find(kNamedKeys, event.key(), &NamedKey::native);
  return found == std::end(kNamedKeys) ? nullptr : found;
}

char16_t codeOf(const QKeyEvent& event) {
  if (const NamedKey* named = findNamedKey(event)) return named->key;
  const int key = event.key();
  // Relies on both runs of function keys being consecutive: F3 gives kKeyF1 + 2.
  if (key >= Qt::Key_F1 && key <= Qt::Key_F15) return static_cast<char16_t>(kKeyF1 + key - Qt::Key_F1);
  // Letters beyond ASCII have no key code: they would pass for the keys above.
  return key >= Qt::Key_Space && key <= Qt::Key_AsciiTilde ? static_cast<char16_t>(key) : 0;
}

MessageCode codeOf(const QMouseEvent& event) {
  const auto byType = [&](MessageCode down, MessageCode up, MessageCode doubleClick) {
    if (event.type() == QEvent::MouseButtonDblClick) return doubleClick;
    return event.type() == QEvent::MouseButtonPress ? down : up;
  };
  using enum MessageCode;
  // Tested first, because Qt names no button for a movement, which would end as kNone below.
  if (event.type() == QEvent::MouseMove) return kMouseMove;
  if (event.button() == Qt::LeftButton) return byType(kLeftButtonDown, kLeftButtonUp, kLeftDoubleClick);
  if (event.button() == Qt::RightButton) return byType(kRightButtonDown, kRightButtonUp, kRightDoubleClick);
  // A double click of the middle button counts as one more press.
  if (event.button() == Qt::MiddleButton) return byType(kMiddleButtonDown, kMiddleButtonUp, kMiddleButtonDown);
  return kNone;
}

}  // namespace

std::chrono::steady_clock::time_point whenMade(const QInputEvent& event) {
  // The system's clock is another one when an event seems to have waited for longer.
  constexpr std::chrono::minutes kLongestWait{1};
  const auto now = std::chrono::steady_clock::now();
  // Whole ones, as the system counts them, or a press would seem later than what was drawn right after it.
  const auto millisecond = std::chrono::floor<std::chrono::milliseconds>(now);
  // Many systems give only so many bits.
  const auto milliseconds = static_cast<uint32_t>(millisecond.time_since_epoch().count());
  // Unsigned 32-bit subtraction survives the wrap of the counter: a timestamp of 4294967290 and a
  // current count of 10 give 16 ms. A timestamp slightly ahead of the clock gives a huge wait
  // instead, and so falls back to the current time below, as does a timestamp of 0.
  const std::chrono::milliseconds wait(milliseconds - static_cast<uint32_t>(event.timestamp()));
  return event.timestamp() != 0 && wait < kLongestWait ? millisecond - wait : now;
}

// The flags add up: Shift with the left button gives kShift | kLeftButton. Other modifiers and
// buttons are dropped.
uint16_t keyStateOf(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons) {
  uint16_t state = 0;
  if (modifiers & Qt::ShiftModifier) state |= kShift;
  if (modifiers & Qt::ControlModifier) state |= kControl;
  if (modifiers & Qt::AltModifier) state |= kAlt;
  if (buttons & Qt::LeftButton) state |= kLeftButton;
  if (buttons & Qt::RightButton) state |= kRightButton;
  if (buttons & Qt::MiddleButton) state |= kMiddleButton;
  return state;
}

std::u16string typedText(const QKeyEvent& event) {
  // Comes before the table, so that even Enter types nothing while Alt is held.
  if (event.modifiers() & Qt::AltModifier) return {};
  const NamedKey* named = findNamedKey(event);
  // Systems give Ctrl+Space the text of a zero.
  if (!named) return event.text() == QChar() ? std::u16string() : event.text().toStdU16String();
  return named->isCharacter ? std::u16string(1, named->key) : std::u16string();
}

// A release is kKeyUp even with Alt held. The buttons are asked of the application, as a key event
// does not carry them. isCharacter follows typedText, so it is false for a key held with Alt.
Message keyMessage(const QKeyEvent& event) {
  const MessageCode press = event.modifiers() & Qt::AltModifier ? MessageCode::kSysKeyDown : MessageCode::kKeyDown;
  return {.code = event.type() == QEvent::KeyRelease ? MessageCode::kKeyUp : press,
          .time = messageTime(),
          .keyState = keyStateOf(event.modifiers(), QGuiApplication::mouseButtons()),
          .key = codeOf(event),
          .isCharacter = !typedText(event).empty()};
}

Message pointerMessage(MessageCode code, const QSinglePointEvent& event, const QWidget* widget) {
  // Rounded once, and mapped to the widget from the rounded point, so that both positions name the
  // same pixel.
  const QPoint onScreen = event.globalPosition().toPoint();
  return {.code = code,
          .time = messageTime(),
          .position = fromQt(widget ? widget->mapFromGlobal(onScreen) : onScreen),
          .screenPosition = fromQt(onScreen),
          .keyState = keyStateOf(event.modifiers(), event.buttons())};
}

Message mouseMessage(const QMouseEvent& event, const QWidget* widget) {
  return pointerMessage(codeOf(event), event, widget);
}

bool isMouseEvent(const QEvent& event) {
  const QEvent::Type type = event.type();
  return type == QEvent::MouseMove || type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
         type == QEvent::MouseButtonDblClick;
}

}  // namespace gui

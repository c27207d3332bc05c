/*
 * Holds back text that Qt delivers while it is still reading a key from the X server, until the
 * input of earlier keys has been handled. A native filter notes the time of that key, and
 * waitForEarlierKeys() queues the text with it. The queue is emptied in order, by
 * sendComposedBefore() when newer input arrives or else by a timer.
 */
#include "platform/gui/composed_order.h"

#include <QtGui/qevent.h>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QTimer>
#include <cstdint>
#include <cstring>
#include <deque>
#include <utility>

#include "platform/gui/typing_guard_parts.h"

namespace gui {
namespace {

struct Composed {
  QString text;
  uint32_t time;
};

/// Of the key that is being read from the X server, or 0.
uint32_t gKeyTime = 0;
std::deque<Composed> gComposed;
// The event that sendFirst() is delivering, or null. Compared by address, it lets that event
// through instead of queueing it again.
const QEvent* gSent = nullptr;

class KeyTimes final : public QAbstractNativeEventFilter {
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr uint8_t kKeyPress = 2;
    constexpr uint8_t kSentByProgram = 0x80;
    constexpr size_t kTimeOffset = 4;
    if (type != "xcb_generic_event_t") return false;
    const auto* bytes = static_cast<const uint8_t*>(message);
    gKeyTime = 0;
    // The top bit marks events sent by another program, which count as well. Any other kind of
    // event leaves the time at 0, so text that follows it does not wait.
    if ((bytes[0] & ~kSentByProgram) == kKeyPress) std::memcpy(&gKeyTime, bytes + kTimeOffset, sizeof gKeyTime);
    return false;
  }
};

void sendFirst() {
  QInputMethodEvent event;
  event.setCommitString(gComposed.front().text);
  // Removed before it is sent, so that a nested call while the event is handled goes on with the
  // next letter instead of repeating this one.
  gComposed.pop_front();
  QObject* const place = QGuiApplication::focusObject();
  if (!place) return keepForText(event);
  const QScopedValueRollback<const QEvent*> sent(gSent, &event);
  QCoreApplication::sendEvent(place, &event);
}

}  // namespace

void watchComposedLetters() {
  static KeyTimes times;
  qApp->installNativeEventFilter(&times);
}

bool waitForEarlierKeys(QEvent& event) {
  // Whatever the event is, it uses up the time, so one key holds back one event at most.
  const uint32_t time = std::exchange(gKeyTime, 0);
  if (event.type() != QEvent::InputMethod || time == 0 || &event == gSent) return false;
  const QString text = static_cast<QInputMethodEvent&>(event).commitString();
  if (text.isEmpty()) return false;
  gComposed.push_back({text, time});
  // Keys that have been read already come first, and posted events may come before them.
  QTimer::singleShot(1, qApp, [] {
    while (!gComposed.empty()) sendFirst();
  });
  event.accept();
  return true;
}

bool isComposedLetter(const QEvent& event) { return &event == gSent; }

void sendComposedBefore(const QEvent& input) {
  if (gComposed.empty() || !input.isInputEvent()) return;
  // The signed difference below survives the wrap of the 32-bit clock: input at 5 is 21 later than
  // a letter at 0xFFFFFFF0. With equal times the letter goes on waiting.
  const auto time = static_cast<uint32_t>(static_cast<const QInputEvent&>(input).timestamp());
  while (!gComposed.empty() && static_cast<int32_t>(time - gComposed.front().time) > 0) sendFirst();
}

}  // namespace gui

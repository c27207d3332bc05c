// The framework's record of one message, with the state of the modifier keys at its time. A plain value.
#pragma once

#include <cstdint>

#include "framework/geometry/point.h"
#include "platform/gui/message.h"

class ZT_Event {
 public:
  ZT_Event() = default;
  explicit ZT_Event(const gui::Message& message) : message_(message) {}
  ZT_Event(const ZT_Event&) = default;
  ZT_Event& operator=(const ZT_Event&) = default;
  virtual ~ZT_Event() = default;

  void FillInPlatformInfo(const gui::Message& message) { message_ = message; }
  /// Gives the message back and records its place in sLastEventLocation.
  void ZTEventToWinMSG(gui::Message& message) const;
  const gui::Message& GetPlatformMessage() const { return message_; }

  gui::MessageCode Type() const { return message_.code; }
  gui::MessageCode Message() const { return message_.code; }
  /// Milliseconds on a steady clock.
  uint32_t When() const { return message_.time; }
  /// In the window for an event that a pane received, on the screen for one of the event loop.
  ZT_Point Where() const { return ZT_Point(message_.position); }
  gui::Widget* Window() const { return message_.window; }
  /// The key of a key event, else the gui::KeyState bits.
  int32_t Param1() const { return message_.key ? message_.key : message_.keyState; }
  /// The message's own number: a timer's id, a command, the wheel's turn.
  int32_t Param2() const { return message_.value; }

  /// Tells a typed letter from the cursor, editing and function keys, whose codes overlap with those of letters.
  bool IsCharacter() const { return message_.isCharacter; }
  bool IsShiftKeyDown() const { return (message_.keyState & gui::kShift) != 0; }
  bool IsCtrlKeyDown() const { return (message_.keyState & gui::kControl) != 0; }
  /// Whether Alt is down now.
  bool IsOptionKeyDown() const;

  /// Where the latest mouse event happened. Main thread only.
  static gui::Point sLastEventLocation;

 private:
  gui::Message message_;
};

// Keyboard shortcuts and the commands that they stand for. Plain values.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/gui/message.h"

class QKeyEvent;

namespace gui {

/// Keys as menu files name them. Letters (upper case) and digits are their own codes.
enum VirtualKey : uint16_t {
  kVirtualNone = 0,
  kVirtualBackspace = 8,
  kVirtualTab = 9,
  kVirtualReturn = 13,
  kVirtualEscape = 27,
  kVirtualSpace = 32,
  kVirtualPageUp = 33,
  kVirtualPageDown = 34,
  kVirtualEnd = 35,
  kVirtualHome = 36,
  kVirtualLeft = 37,
  kVirtualUp = 38,
  kVirtualRight = 39,
  kVirtualDown = 40,
  kVirtualInsert = 45,
  kVirtualDelete = 46,
  kVirtualPad0 = 96,  ///< 1 to 9 follow.
  kVirtualPadMultiply = 106,
  kVirtualPadAdd = 107,
  kVirtualPadSubtract = 109,
  kVirtualPadDivide = 111,
  kVirtualF1 = 112,  ///< F2 to F24 follow.
  kVirtualF4 = 115,
  kVirtualF5 = 116,
  kVirtualF6 = 117,
  kVirtualPlus = 187,
  kVirtualComma = 188,
  kVirtualMinus = 189,
  kVirtualPeriod = 190,
};

struct Accelerator {
  uint16_t modifiers = 0;  ///< Of kShift, kControl and kAlt.
  uint16_t key = kVirtualNone;
  int32_t command = 0;
};

using AcceleratorTable = std::vector<Accelerator>;

/// The command of the first entry that a key press, as an InputHook is given it, matches.
std::optional<int32_t> findAccelerator(const AcceleratorTable& table, const Message& keyPress);

uint16_t virtualKeyOf(const QKeyEvent& event);

}  // namespace gui

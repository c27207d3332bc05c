#include "platform/gui/accelerators.h"

#include <QKeyEvent>
#include <algorithm>
#include <span>

namespace gui {
namespace {

struct KeyMapping {
  int qtKey;
  VirtualKey key;
};

constexpr KeyMapping kMainKeys[] = {
    {Qt::Key_Backspace, kVirtualBackspace},
    {Qt::Key_Tab, kVirtualTab},
    {Qt::Key_Backtab, kVirtualTab},
    {Qt::Key_Return, kVirtualReturn},
    {Qt::Key_Enter, kVirtualReturn},
    {Qt::Key_Escape, kVirtualEscape},
    {Qt::Key_Space, kVirtualSpace},
    {Qt::Key_PageUp, kVirtualPageUp},
    {Qt::Key_PageDown, kVirtualPageDown},
    {Qt::Key_End, kVirtualEnd},
    {Qt::Key_Home, kVirtualHome},
    {Qt::Key_Left, kVirtualLeft},
    {Qt::Key_Up, kVirtualUp},
    {Qt::Key_Right, kVirtualRight},
    {Qt::Key_Down, kVirtualDown},
    {Qt::Key_Insert, kVirtualInsert},
    {Qt::Key_Delete, kVirtualDelete},
    {Qt::Key_Plus, kVirtualPlus},
    {Qt::Key_Equal, kVirtualPlus},
    {Qt::Key_Comma, kVirtualComma},
    {Qt::Key_Minus, kVirtualMinus},
    {Qt::Key_Period, kVirtualPeriod},
};

constexpr KeyMapping kKeypadKeys[] = {
    {Qt::Key_Asterisk, kVirtualPadMultiply},
    {Qt::Key_Plus, kVirtualPadAdd},
    {Qt::Key_Minus, kVirtualPadSubtract},
    {Qt::Key_Slash, kVirtualPadDivide},
};

// The digit row by X11 key code: with Shift, and on some layouts without, it types other characters.
constexpr uint32_t kFirstDigitScanCode = 10;
constexpr std::string_view kDigitRow = "1234567890";

VirtualKey lookUp(std::span<const KeyMapping> table, int qtKey) {
  const auto found = std::ranges::find(table, qtKey, &KeyMapping::qtKey);
  return found == table.end() ? kVirtualNone : found->key;
}

}  // namespace

uint16_t virtualKeyOf(const QKeyEvent& event) {
  const int key = event.key();
  const bool isDigit = key >= Qt::Key_0 && key <= Qt::Key_9;
  if (event.modifiers().testFlag(Qt::KeypadModifier)) {
    if (isDigit) return static_cast<uint16_t>(kVirtualPad0 + (key - Qt::Key_0));
    if (const VirtualKey padKey = lookUp(kKeypadKeys, key)) return padKey;
  }
  if (isDigit || (key >= Qt::Key_A && key <= Qt::Key_Z)) return static_cast<uint16_t>(key);
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return static_cast<uint16_t>(kVirtualF1 + (key - Qt::Key_F1));
  if (const uint32_t place = event.nativeScanCode() - kFirstDigitScanCode; place < kDigitRow.size()) {
    return static_cast<uint16_t>(kDigitRow[place]);
  }
  return lookUp(kMainKeys, key);
}

std::optional<int32_t> findAccelerator(const AcceleratorTable& table, const Message& keyPress) {
  if (keyPress.value == kVirtualNone) return std::nullopt;
  const int modifiers = keyPress.keyState & (kShift | kControl | kAlt);
  for (const Accelerator& entry : table) {
    if (entry.key == keyPress.value && entry.modifiers == modifiers) return entry.command;
  }
  return std::nullopt;
}

}  // namespace gui

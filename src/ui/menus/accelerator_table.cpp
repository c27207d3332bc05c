/*
 * Turns a command's shortcut into entries of the platform's accelerator table. Adding a command
 * stores its key, the same sign elsewhere on the keyboard if there is one, and the fixed extra
 * keys listed for that command. Entries carry the command they send, which is how a command is
 * found again and removed. Listeners are told once the entries are in place.
 */
#include "ui/menus/accelerator_table.h"

#include <algorithm>

#include "framework/commander/commands.h"
#include "ui/helpers/windows.h"

using namespace gui;

namespace {

/// Commands of the main program whose shortcuts bring others along.
constexpr int32_t kCmd_WithRecordKeys = 47;
constexpr int32_t kCmd_WithAltReturn = 90;
constexpr uint16_t kVirtualF8 = kVirtualF1 + 7;
constexpr uint16_t kCtrlAlt = kControl | kAlt;

// An extra entry that is added once ofCommand has got a valid shortcut of its own. The entry may
// send a different command.
struct Companion {
  int32_t ofCommand;
  Accelerator entry;
};

// These are appended as they stand, without twins, so Ctrl+Alt+1 here does not bring the number
// pad's 1 along.
constexpr Companion kCompanions[] = {
    {kCmd_Cut, {kShift, kVirtualDelete, kCmd_Cut}},
    {kCmd_Copy, {kControl, kVirtualInsert, kCmd_Copy}},
    {kCmd_Paste, {kShift, kVirtualInsert, kCmd_Paste}},
    {kCmd_WithRecordKeys, {kAlt, kVirtualUp, 328}},
    {kCmd_WithRecordKeys, {kAlt, kVirtualDown, 329}},
    {kCmd_WithRecordKeys, {0, kVirtualF8, 336}},
    {kCmd_WithRecordKeys, {kCtrlAlt, '1', 1782}},
    {kCmd_WithRecordKeys, {kCtrlAlt, '2', 1783}},
    {kCmd_WithRecordKeys, {kCtrlAlt, '3', 1784}},
    {kCmd_WithRecordKeys, {kCtrlAlt, '4', 1785}},
    {kCmd_WithRecordKeys, {kCtrlAlt, '5', 1786}},
    {kCmd_WithRecordKeys, {kCtrlAlt, 'N', 1832}},
    {kCmd_WithAltReturn, {kAlt, kVirtualReturn, kCmd_WithAltReturn}},
};

// The layer's bits are translated one by one: 5, which is Shift and Ctrl, becomes kShift |
// kControl. Other bits are dropped.
uint16_t keyStateOf(uint32_t modifiers) {
  return (modifiers & kShortcutShift ? kShift : 0) | (modifiers & kShortcutAlt ? kAlt : 0) |
         (modifiers & kShortcutCtrl ? kControl : 0);
}

/// The key with the same sign on the other part of the keyboard.
uint16_t twinOf(uint16_t key) {
  if (key == kVirtualPadAdd) return kVirtualPlus;
  if (key == kVirtualPadSubtract) return kVirtualMinus;
  // The digit 7 gives kVirtualPad0 + 7. addKey tests the result as a condition, so kVirtualNone
  // has to be 0.
  return key >= '0' && key <= '9' ? kVirtualPad0 + (key - '0') : kVirtualNone;
}

}  // namespace

bool isShortcut(uint32_t modifiers, uint16_t key) { return key != kVirtualNone && (modifiers != 0 || isFnKey(key)); }

void CUI_AcceleratorTable::add(int32_t command, uint32_t modifiers, uint16_t key) {
  if (hasEntry(command)) return;
  if (isShortcut(modifiers, key)) {
    addKey({keyStateOf(modifiers), key, command});
    addCompanions(command);
  }
  if (onChange_) onChange_();
}

void CUI_AcceleratorTable::remove(int32_t command) {
  // The twin carries the same command as its key, so both go together.
  std::erase_if(entries_, [command](const Accelerator& entry) { return entry.command == command; });
  if (onChange_) onChange_();
}

bool CUI_AcceleratorTable::hasEntry(int32_t command) const {
  return std::ranges::count(entries_, command, &Accelerator::command) != 0;
}

void CUI_AcceleratorTable::addKey(const Accelerator& entry) {
  if (entry.key == ',') {
    // A comma is stored under its virtual key, and with Ctrl alone or among the modifiers. Without
    // Ctrl it gets no entry.
    if (entry.modifiers & kControl) append({entry.modifiers, kVirtualComma, entry.command});
    return;
  }
  append(entry);
  if (const uint16_t twin = twinOf(entry.key)) append({entry.modifiers, twin, entry.command});
}

void CUI_AcceleratorTable::addCompanions(int32_t command) {
  for (const Companion& companion : kCompanions) {
    if (companion.ofCommand == command) append(companion.entry);
  }
}

void CUI_AcceleratorTable::append(const Accelerator& entry) {
  // A full table drops entries silently: with 99 in it, a digit still gets in but its twin does
  // not.
  if (entries_.size() < kMaxEntries) entries_.push_back(entry);
}

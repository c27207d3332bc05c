// The keyboard shortcuts of a program. Besides the key that it is asked for, it adds the customary second keys of some
// commands. Main thread only.
#pragma once

#include <functional>

#include "platform/gui/accelerators.h"

/// The bits of a shortcut's modifiers throughout the user-interface layer.
enum ShortcutModifier : uint32_t { kShortcutShift = 1, kShortcutAlt = 2, kShortcutCtrl = 4 };

/// Whether the key, a gui::VirtualKey, can be a shortcut: only F1 to F10 do without a modifier.
bool isShortcut(uint32_t modifiers, uint16_t key);

class CUI_AcceleratorTable {
 public:
  /// Further entries are dropped.
  static constexpr size_t kMaxEntries = 100;

  /// Called after every change.
  void setCallback(std::function<void()> onChange) { onChange_ = std::move(onChange); }

  /// Does nothing for a command that has a shortcut already.
  void add(int32_t command, uint32_t modifiers, uint16_t key);
  void remove(int32_t command);
  const gui::AcceleratorTable& getAcceleratorTable() const { return entries_; }

 private:
  bool hasEntry(int32_t command) const;
  void addKey(const gui::Accelerator& entry);
  void addCompanions(int32_t command);
  void append(const gui::Accelerator& entry);

  gui::AcceleratorTable entries_;
  std::function<void()> onChange_;
};

// What menus and their items have in common. An object starts without references and is deleted by the release of its
// last one. Any thread may count references; everything else is for the main thread.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/com/interface_ptr.h"

/// Commands above this belong to Java plug-ins ("PLX"), except for the printing commands.
inline constexpr int32_t kLastNativeCommand = 2000;
inline constexpr int32_t kFirstPrintCommand = 2021;
inline constexpr int32_t kLastPrintCommand = 2024;
constexpr bool isPLXCommand(int32_t command) {
  return command > kLastNativeCommand && (command < kFirstPrintCommand || command > kLastPrintCommand);
}

class CUI_Counted {
 public:
  CUI_Counted() = default;
  CUI_Counted(const CUI_Counted&) = delete;
  CUI_Counted& operator=(const CUI_Counted&) = delete;
  virtual ~CUI_Counted() = default;

  uint32_t AddRef() { return ++references_; }
  uint32_t Release() {
    const uint32_t left = --references_;
    if (left == 0) delete this;
    return left;
  }

  bool equals(const CUI_Counted* other) const { return this == other; }
  /// No other object of the process has it.
  int32_t hashCode() const { return serial_; }

 private:
  static inline std::atomic<int32_t> gLastSerial = 0;

  const int32_t serial_ = ++gLastSerial;
  std::atomic<uint32_t> references_ = 0;
};

/// Once it has been invalidated, every operation of a node answers false and changes nothing.
class CUI_MenuNode : public CUI_Counted {
 public:
  bool checkConsistency() const { return valid_; }
  bool isEnabled() const { return enabled_; }
  virtual bool setEnabled(bool enabled) = 0;

  /// What belongs to a plug-in starts disabled, and the clean-up removes it unless it is kept.
  bool setIsPLX(bool isPLX) {
    if (valid_) isPLX_ = isPLX;
    return isPLX ? setEnabled(false) : valid_;
  }
  bool setKeep(bool keep) {
    if (valid_) keep_ = keep;
    return valid_;
  }
  bool isPLX() const { return isPLX_; }
  bool isKept() const { return keep_; }

 protected:
  bool valid_ = true;
  bool enabled_ = true;

 private:
  bool isPLX_ = false;
  bool keep_ = false;
};

class CUI_Menu;
class CUI_MenuItem;
using CUI_MenuPtr = CInterfacePtr<CUI_Menu>;
using CUI_MenuItemPtr = CInterfacePtr<CUI_MenuItem>;

// Tells a text field what to do with a typed character. Shared by reference count; main thread only.
#pragma once

#include <cstdint>

#include "framework/core/reference_counted.h"

enum ZT_CharStatus : int32_t {
  kCharStatus_Accept = 0,
  kCharStatus_Delete = 1,
  kCharStatus_Cursor = 2,  ///< Goes to the control without bookkeeping.
  kCharStatus_Refuse = 3,
};

class ZT_KeyInputFilter : public ZT_M_ReferenceCounted {
 public:
  /// `key` is always a character: the cursor keys never come here.
  virtual ZT_CharStatus FilterKey(uint16_t key) = 0;

 protected:
  ZT_KeyInputFilter() = default;

  static bool IsADeleteKey(uint16_t key);
  /// The same codes are also the letters Á to Ä.
  static bool IsACursorKey(uint16_t key);
};

/// Everything but control characters.
class ZT_KeyInputFilter_AlphaNumeric : public ZT_KeyInputFilter {
 public:
  explicit ZT_KeyInputFilter_AlphaNumeric(bool allowSpace = true) : allowSpace_(allowSpace) {}
  ZT_CharStatus FilterKey(uint16_t key) override;

 private:
  bool allowSpace_;
};

class ZT_KeyInputFilter_Numeric : public ZT_KeyInputFilter {
 public:
  ZT_CharStatus FilterKey(uint16_t key) override;
};

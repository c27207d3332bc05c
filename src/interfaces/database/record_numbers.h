// Offered by the tables that number their records.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct IRecordNumbers : IUnknown {
  static constexpr IID kIID = "3D0A7C55-2B8E-4F1C-9A64-E17B50C2D896"_guid;

  /// New records get numbers behind `id`, and behind `*last`, the highest that has been given out so far or that this
  /// has passed over.
  virtual HRESULT continueBehind(int32_t id, int32_t* last) = 0;
  /// The highest that has been given out so far, be it to a record that was deleted since. 0 before the first one.
  virtual HRESULT getLastID(int32_t* last) = 0;
};

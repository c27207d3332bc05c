// Bounds what the lists of records that a server keeps for one connection take of its memory.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

/// Offered by the user of a connection.
struct IRecordAllowance : IUnknown {
  static constexpr IID kIID = "9C41E7B3-0D5A-4F62-8B17-E2A6C5390D84"_guid;

  /// So many records, at four bytes each, do all lists of one connection hold together.
  static constexpr int64_t kMost = 100'000'000;

  /// For a list that has held `before` records, and now holds `now`. Error 89, and no change, for a list that has grown
  /// beyond what is left.
  virtual HRESULT exchange(int64_t before, int64_t now) = 0;
};

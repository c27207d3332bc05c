// Tells a record from another one that has its number in another state of the catalog. Offered by the engine's tables;
// safe to call from any thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/com/unknown.h"

struct ICreationDates : IUnknown {
  static constexpr IID kIID = "8B1E5A2C-94D7-4C36-A0F3-6D2E7B90C514"_guid;

  /// When each of the records was created, in UTC. 0 for one that does not exist, or where the catalog can't tell.
  virtual HRESULT readCreationDates(std::span<const int32_t> ids, std::vector<uint32_t>* dates) = 0;
};

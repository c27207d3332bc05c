// Compares the places of several records in a collection, which others may reorder between two questions.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/com/unknown.h"

struct IRecordPositions : IUnknown {
  static constexpr IID kIID = "B0A3B7C4-52C1-4C0E-8D5F-6F1D2E9A7C35"_guid;

  /// Where these are at one moment, or `ICollection::kNoPosition`.
  virtual HRESULT getRecordPositions(std::span<const int32_t> ids, std::vector<int32_t>* positions) = 0;
};

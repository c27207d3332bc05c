// What a search needs to know of the categories that stand for others.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/com/unknown.h"

/// Offered by a catalog of this process.
struct IRelatedCategories : IUnknown {
  static constexpr IID kIID = "5C0E7B52-94D3-4F0A-A1B6-3D27E8C9F614"_guid;

  /// Those that stand for any of the categories.
  virtual HRESULT getRelatedCategories(std::span<const int32_t> categories, std::vector<int32_t>* related) = 0;
};

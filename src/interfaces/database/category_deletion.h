// What a client asks before it deletes a category with all below it, one by one.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

/// Offered by the proxy of a served catalog.
struct ICategoryDeletion : IUnknown {
  static constexpr IID kIID = "8D1F6A30-3C47-4E5B-9B72-E04A6D95C218"_guid;

  /// Fails when the server would refuse to delete the category, or one that goes with it.
  virtual HRESULT checkCategoryDeletion(int32_t id) = 0;
};

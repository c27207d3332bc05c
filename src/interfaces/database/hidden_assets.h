// What a client asks before it moves or deletes a file: a record that the user may not see can need it as well.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/com/unknown.h"

/// Offered by the proxy of a served catalog.
struct IHiddenAssets : IUnknown {
  static constexpr IID kIID = "C3A5E7B1-64D0-4F29-8B13-5D7E90A2F6C4"_guid;

  /// Keeps those of the numbers of assets that hidden records have.
  virtual HRESULT keepHidden(std::vector<int32_t>* assetIDs) = 0;
};

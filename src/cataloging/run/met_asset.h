#pragma once

#include <compare>
#include <cstdint>

namespace cataloging {

/// What a run has met, and its record knows.
struct MetAsset {
  int32_t size;  ///< As records keep it.
  int32_t recordID;
  auto operator<=>(const MetAsset&) const = default;
};

}  // namespace cataloging

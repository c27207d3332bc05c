// Changes of a record that say what they replace, so that nobody takes back what somebody else has just entered.
#pragma once

#include <cstdint>

namespace pseudo_field {
/// In a change: the values that it replaces, as a pack by field in which no bytes stand for none. When one of them is
/// no longer stored, nothing of the change is.
inline constexpr int32_t kValuesBefore = -101;
}  // namespace pseudo_field

enum class SaveError : int32_t { kChangedByOthers = 8072 };

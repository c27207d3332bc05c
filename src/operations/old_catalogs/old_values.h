// The values in the packs of old catalogs. Their type codes have changed over the years, so the size of a value decides
// what it is. Bytes without a type of their own still have the file's byte order.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/pack/pack.h"

namespace old_values {

/// One, two or four bytes.
std::optional<int32_t> number(PackView item, ByteOrder fileOrder);
/// Numbers of `Number`'s size, whatever their type.
template <class Number>
std::optional<std::vector<Number>> numbers(PackView item, ByteOrder fileOrder);
std::optional<std::u16string> text(PackView item, ByteOrder fileOrder);
/// A pack that is stored as one, or as its bytes.
Pack pack(PackView item);

}  // namespace old_values

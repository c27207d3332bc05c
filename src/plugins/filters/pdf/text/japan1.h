// Japanese characters by their number in the Adobe-Japan1 collection, which fonts without a Unicode map use.
#pragma once

#include <cstdint>
#include <string_view>

/// Empty for a number that the collection lacks.
std::u16string_view japan1Text(uint16_t cid);

#pragma once

#include <cstdint>

/// How Java numbers the flags of finds: 0 stands for the first one alone, which the others exclude.
constexpr int32_t findFlagsOf(int32_t option) { return option == 0 ? 1 : static_cast<int32_t>(uint32_t(option) << 1); }

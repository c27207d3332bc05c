// The codes by which servers tell programs apart.
#pragma once

#include <cstdint>

/// Of the programs with which people work on catalogs.
inline constexpr uint16_t kClientProductCode = 1793;

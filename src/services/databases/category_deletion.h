// Whether a category can go with all below it. No state.
#pragma once

#include <cstdint>

struct ICatalog;

/// To be asked before a branch is deleted one by one: otherwise the part before the first refusal would be gone.
bool duCheckCategoryDeletion(ICatalog* catalog, int32_t category);

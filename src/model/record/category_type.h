// Turns a category into one of another type, from what its fields already say about the original or the folder.
#pragma once

#include "interfaces/catalog/categories.h"

/// Error 25 when a field that the type needs has no usable value.
bool changeCategoryType(ICategories* categories, int32_t categoryID, CategoryType type);

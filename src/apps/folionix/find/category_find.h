// Finds in the category trees of a window. Main thread only.
#pragma once

#include "interfaces/catalog/super_collection_types.h"

class CCollectionWindow;

namespace finding {

/// Leaves in the tree of that tab only the categories that are found, and expands it. The window shows its categories.
bool findCategoriesInTab(CCollectionWindow& window, int32_t tabID, const CListOf<tQueryRec>& queries,
                         tQueryCombine method);

}  // namespace finding

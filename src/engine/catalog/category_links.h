// Makes a tree out of category records, whatever their links say, in time linear in their number.
#pragma once

#include <unordered_map>

#include "engine/catalog/category_tree.h"

using CategoryMap = std::unordered_map<int32_t, CCategoryTree::Keyword>;

struct CategoryLinks {
  std::vector<int32_t> parentsFirst;  ///< All categories, each after its parent.
  std::vector<int32_t> movedToTop;    ///< Their parent did not exist, or closed a cycle.
  std::vector<int32_t> madeOrdinary;  ///< They were related categories without an original.
};

/// Changes `categories`, whose keys are `ids`, accordingly.
CategoryLinks repairCategoryParents(std::span<const int32_t> ids, CategoryMap& categories);

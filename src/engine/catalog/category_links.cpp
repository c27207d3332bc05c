/*
 * Repairs the links of categories in memory and puts the categories in an order in which a tree
 * can be built.
 */
#include "engine/catalog/category_links.h"

#include "interfaces/database/db_categories.h"

CategoryLinks repairCategoryParents(std::span<const int32_t> ids, CategoryMap& categories) {
  CategoryLinks links;
  // Each walk goes up until it meets a category that was reached before: by itself, if there is a cycle.
  std::unordered_map<int32_t, int32_t> reachedFrom(ids.size());
  std::vector<int32_t> path;
  for (const int32_t start : ids) {
    path.clear();
    for (int32_t id = start; id != kTopLevelCategory && reachedFrom.emplace(id, start).second;) {
      path.push_back(id);
      int32_t& parentID = categories.at(id).parentID;
      const auto reached = reachedFrom.find(parentID);
      const bool closesCycle = reached != reachedFrom.end() && reached->second == start;
      // From a, with links a to c to b to a, the walk moves b to the top and lists b, c, a. A
      // category that is its own parent is caught too. A parent reached from an earlier start
      // closes no cycle, since that walk ended at the top or at one listed before.
      if (parentID != kTopLevelCategory && (closesCycle || !categories.contains(parentID))) {
        parentID = kTopLevelCategory;
        links.movedToTop.push_back(id);
      }
      id = parentID;
    }
    // The path runs upwards, so it is added backwards. The parent of its last member is the top or
    // already listed.
    links.parentsFirst.insert(links.parentsFirst.end(), path.rbegin(), path.rend());

    CCategoryTree::Keyword& category = categories.at(start);
    if (category.isRelated() && !categories.contains(category.originalID)) {
      category.flags = static_cast<uint32_t>(CategoryType::kOrdinary);
      links.madeOrdinary.push_back(start);
    }
  }
  return links;
}

// Questions that the copy of the tree answers.
#include <algorithm>

#include "access/catalog/catalog_object_error.h"
#include "access/catalog/categories_obj.h"
#include "base/categories/category_path.h"
#include "base/categories/keyword_sets.h"
#include "base/values/value_objects.h"
#include "platform/com/answer.h"

HRESULT CCategoriesObj::traverseCategories(bool visibleOnly, int32_t firstRow, int32_t rowCount,
                                           const KeywordVisitor& visit) {
  struct Row {
    KeywordRecord category;
    bool visible;
    std::u16string name;
  };
  // The visitor gets a copy, so that it may call the catalog.
  std::vector<Row> rows;
  const auto keep = [&](const KeywordRecord& category, bool visible, std::u16string_view name) {
    rows.push_back({category, visible, std::u16string(name)});
    return true;
  };
  if (!allGiven(visit)) return E_FAIL;
  withTree([&] { return dkwTraverse(tree_.list(), visibleOnly, firstRow, rowCount, keep); });
  return toResult(
      std::ranges::all_of(rows, [&](const Row& row) { return visit(row.category, row.visible, row.name); }));
}

HRESULT CCategoriesObj::countCategories(bool visibleOnly, int32_t* count) {
  return answer(count, withTree([&] { return dkwCountKeywords(tree_.list(), visibleOnly); }));
}

HRESULT CCategoriesObj::getCategory(bool visibleOnly, int32_t id, int32_t* row, int32_t* parentID, uint32_t* flags,
                                    CXString* name, int32_t* level) {
  return toResult(
      withTree([&] { return dkwGetKeyword(tree_.list(), visibleOnly, id, row, parentID, flags, name, level); }));
}

HRESULT CCategoriesObj::getIndCategory(bool visibleOnly, int32_t row, int32_t* id, int32_t* parentID, uint32_t* flags,
                                       CXString* name, int32_t* level) {
  return toResult(
      withTree([&] { return dkwGetIndKeyword(tree_.list(), visibleOnly, row, id, parentID, flags, name, level); }));
}

HRESULT CCategoriesObj::categoryExists(int32_t id, bool* exists) {
  return answer(exists, withTree([&] { return tree_.idExists(id); }));
}

HRESULT CCategoriesObj::getCategoryName(int32_t id, CXString* name) {
  return allGiven(name) ? getCategory(false, id, nullptr, nullptr, nullptr, name, nullptr) : E_FAIL;
}

HRESULT CCategoriesObj::getCategoryType(int32_t id, uint32_t* flags) {
  return toResult(allGiven(flags) && withTree([&] { return dkwGetType(tree_.list(), id, flags); }));
}

HRESULT CCategoriesObj::getParent(int32_t id, int32_t* parentID) {
  return toResult(allGiven(parentID) && withTree([&] { return dkwGetParent(tree_.list(), id, parentID); }));
}

HRESULT CCategoriesObj::isAllowedParent(int32_t id, int32_t parentID, bool* allowed) {
  return answer(allowed, withTree([&] { return dkwIsAllowedParent(tree_.list(), id, parentID); }));
}

HRESULT CCategoriesObj::countKids(int32_t id, int32_t* count) {
  return answer(count, withTree([&] { return dkwCountKids(tree_.list(), id); }));
}

HRESULT CCategoriesObj::getIndKid(int32_t id, int32_t index, int32_t* kidID) {
  return toResult(allGiven(kidID) && withTree([&] { return dkwGetIndKid(tree_.list(), id, index, kidID); }));
}

HRESULT CCategoriesObj::getNamedKid(int32_t parentID, const CXString& name, int32_t* id) {
  return toResult(allGiven(id) && withTree([&] { return dkwGetNamedKid(tree_.list(), parentID, name, id); }));
}

HRESULT CCategoriesObj::getAliasOriginal(int32_t id, int32_t* originalID, bool* related) {
  if (!allGiven(originalID)) return E_FAIL;
  const bool found = withTree([&] { return dkwGetAliasOriginal(tree_.list(), id, originalID); });
  if (related) *related = found;
  return S_OK;
}

HRESULT CCategoriesObj::countAliases(int32_t id, int32_t* count) {
  return answer(count, withTree([&] { return dkwCountAliases(tree_.list(), id); }));
}

HRESULT CCategoriesObj::getIndAlias(int32_t id, int32_t index, int32_t* aliasID) {
  return toResult(allGiven(aliasID) && withTree([&] { return dkwGetIndAlias(tree_.list(), id, index, aliasID); }));
}

// ---- Sets

HRESULT CCategoriesObj::getThisAndAllKids(int32_t id, MemoryHandle** ids) {
  return toResult(allGiven(ids) && withTree([&] { return dkwGetThisAndAllKids(tree_.list(), id, ids); }));
}

HRESULT CCategoriesObj::addRelated(int32_t id, MemoryHandle* ids) {
  return toResult(allGiven(ids) && withTree([&] { return dkwAddRelated(tree_.list(), id, ids); }));
}

HRESULT CCategoriesObj::addAllAbove(int32_t id, MemoryHandle* ids) {
  return toResult(allGiven(ids) && withTree([&] { return dkwAddAllAbove(tree_.list(), id, ids); }));
}

HRESULT CCategoriesObj::addAllKids(int32_t id, AliasMode mode, MemoryHandle* ids) {
  return toResult(allGiven(ids) && withTree([&] { return dkwAddAllKids(tree_.list(), id, mode, ids); }));
}

HRESULT CCategoriesObj::getMissingOriginals(int32_t id, MemoryHandle** originals) {
  return toResult(allGiven(originals) && withTree([&] { return dkwGetMissingOriginals(tree_.list(), id, originals); }));
}

HRESULT CCategoriesObj::mergeMissingOriginals(const int32_t* ids, int32_t count, MemoryHandle** merged) {
  if (count < 0 || (count > 0 && !ids) || !merged) return fail(CatalogObjectError::kBadArgument);
  return toResult(withTree([&] { return dkwMergeMissingOriginals(tree_.list(), std::span(ids, count), merged); }));
}

HRESULT CCategoriesObj::getWriteableCategories(int32_t first, int32_t count, IUnsortedIDList** ids) {
  const auto all = withTree([&] { return tree_.getAllWriteableCategories(); });
  if (!allGiven(ids) || !all) return E_FAIL;
  const auto rest = std::span(*all).subspan(std::clamp<int32_t>(first, 0, all->size()));
  return newUnsortedIDList(rest.first(std::clamp<int32_t>(count, 0, rest.size()))).handOut(ids);
}

// ---- Expansion

HRESULT CCategoriesObj::collapse(int32_t id) {
  return toResult(withTree([&] { return dkwCollapse(tree_.list(), id); }));
}

HRESULT CCategoriesObj::expand(int32_t id) {
  return toResult(withTree([&] { return dkwExpand(tree_.list(), id); }));
}

HRESULT CCategoriesObj::collapseAll() {
  withTree([&] { dkwCollapseAll(tree_.list()); });
  return S_OK;
}

HRESULT CCategoriesObj::expandAll() {
  withTree([&] { dkwExpandAll(tree_.list()); });
  return S_OK;
}

// ---- Names and paths

HRESULT CCategoriesObj::findCategoriesByName(int32_t match, const CXString& text, int32_t* ids, int32_t* count) {
  if (!allGiven(count)) return E_FAIL;
  const auto found = withTree([&] { return tree_.findByName(match, text); });
  if (ids) std::copy_n(found.begin(), std::clamp<int32_t>(*count, 0, found.size()), ids);
  return answer(count, found.size());
}

/// Not a folder's category: whatever is filed there by a name alone would seem to lie in the folder.
HRESULT CCategoriesObj::findCategoryByName(const CXString& name, int32_t* id) {
  const auto found = withTree([&]() -> std::optional<int32_t> {
    for (const int32_t candidate : tree_.findByName(category_match::kEquals, name)) {
      if (!tree_.isOfFolder(candidate)) return candidate;
    }
    return std::nullopt;
  });
  return found ? answer(id, *found) : E_FAIL;
}

HRESULT CCategoriesObj::categoryNameExists(const CXString& name, bool* exists) {
  int32_t count = 0;
  return SUCCEEDED(findCategoriesByName(category_match::kEquals, name, nullptr, &count)) ? answer(exists, count > 0)
                                                                                         : E_FAIL;
}

HRESULT CCategoriesObj::findMasterCategory(const CXString& name, int32_t* id) {
  if (name.isEmpty()) return answer(id, kTopLevelCategory);
  int32_t master = 0;
  const bool found = withTree([&] { return dkwMasterCategoryExists(tree_.list(), kNoMasterCategory, name, &master); });
  return answer(id, found ? master : kNoMasterCategory);
}

HRESULT CCategoriesObj::getCategoryPath(int32_t id, CXString* path) {
  return toResult(allGiven(path) && withTree([&] { return tree_.getPath(id, path); }));
}

HRESULT CCategoriesObj::splitFirstPathComponent(CXString* path, CXString* component) {
  return allGiven(path, component) ? answer(component, category_path::takeFirst(*path)) : E_FAIL;
}

std::optional<int32_t> CCategoriesObj::namedKid(int32_t parentID, const CXString& name) {
  int32_t id = 0;
  return SUCCEEDED(getNamedKid(parentID, name, &id)) ? std::optional(id) : std::nullopt;
}

std::optional<int32_t> CCategoriesObj::nextOnPath(int32_t parentID, CXString* name, CXString* rest) {
  return category_path::findNext(name, rest, [&](const CXString& each) { return namedKid(parentID, each); });
}

HRESULT CCategoriesObj::findCategoryByPath(const CXString& path, int32_t startID, int32_t* id) {
  int32_t current = startID;
  for (CXString rest = path; !rest.isEmpty();) {
    CXString name = category_path::takeFirst(rest);
    if (name.isEmpty()) continue;
    const auto kid = nextOnPath(current, &name, &rest);
    if (!kid) return findCategoryByName(path, id);
    current = *kid;
  }
  return answer(id, current);
}

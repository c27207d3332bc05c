// The catalog's category interfaces.
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "interfaces/values/id_list.h"

namespace {

HRESULT append(const std::vector<int32_t>& ids, IUnsortedIDList* list) {
  if (!list) return fail(CatalogError::kNullPointer);
  return list->appendIDs(ids.data(), static_cast<int32_t>(ids.size()));
}

/// Depth first, each category after its kids.
std::vector<int32_t> subtreeBottomUp(const CCategoryTree& tree, int32_t root) {
  std::vector<int32_t> ids;
  for (std::vector<int32_t> waiting{root}; !waiting.empty();) {
    ids.push_back(waiting.back());
    waiting.pop_back();
    std::ranges::copy(tree.getKids(ids.back()), std::back_inserter(waiting));
  }
  std::ranges::reverse(ids);
  return ids;
}

}  // namespace

HRESULT CCommonDatabase::exportCategories(IPack** tree) { return toResult(categories_.exportCategories(tree)); }

HRESULT CCommonDatabase::exportCollectionCategories(ICollection* collection, IPack** tree) {
  return toResult(categories_.getCategoriesOfCollection(collection, tree));
}

HRESULT CCommonDatabase::createCategory(int32_t parentID, const CXString& name, int32_t* id) {
  return toResult(categories_.create(parentID, name, CategoryForm::ordinary(), id));
}

HRESULT CCommonDatabase::createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name,
                                               int32_t* id) {
  return toResult(categories_.create(parentID, name, CategoryForm::related(originalID), id));
}

HRESULT CCommonDatabase::createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID,
                                                const CXString& name, int32_t* id) {
  return toResult(categories_.create(parentID, name, CategoryForm::numbered(volumeID, directoryID), id));
}

HRESULT CCommonDatabase::createFolderCategory(int32_t parentID, const CXString& path, const CXString& name,
                                              int32_t* id) {
  return toResult(categories_.create(parentID, name, CategoryForm::folder(path), id));
}

HRESULT CCommonDatabase::createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) {
  return toResult(categories_.create(parentID, name, CategoryForm::uri(uri), id));
}

HRESULT CCommonDatabase::deleteCategory(int32_t id) { return toResult(categories_.remove(id)); }

HRESULT CCommonDatabase::moveCategory(int32_t id, int32_t parentID) { return toResult(categories_.move(id, parentID)); }

HRESULT CCommonDatabase::renameCategory(int32_t id, const CXString& name) {
  return toResult(categories_.rename(id, name));
}

HRESULT CCommonDatabase::makeOrdinaryCategory(int32_t id) {
  return toResult(categories_.changeForm(id, CategoryForm::ordinary()));
}

HRESULT CCommonDatabase::makeRelatedCategory(int32_t id, int32_t originalID) {
  return toResult(categories_.changeForm(id, CategoryForm::related(originalID)));
}

HRESULT CCommonDatabase::makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) {
  return toResult(categories_.changeForm(id, CategoryForm::numbered(volumeID, directoryID)));
}

HRESULT CCommonDatabase::makeFolderCategory(int32_t id, const CXString& path) {
  return toResult(categories_.changeForm(id, CategoryForm::folder(path)));
}

HRESULT CCommonDatabase::makeURICategory(int32_t id, const CXString& uri) {
  return toResult(categories_.changeForm(id, CategoryForm::uri(uri)));
}

HRESULT CCommonDatabase::makeMasterCategory(int32_t id) {
  return toResult(categories_.changeForm(id, CategoryForm::master()));
}

HRESULT CCommonDatabase::findQueryCategories(IQuery* query, int32_t flags, Handle* ids) {
  return toResult(categories_.collectCategoryIDs(query, flags, ids));
}

HRESULT CCommonDatabase::addCategoryAncestors(int32_t id, Handle ids) {
  if (!ids) return fail(CatalogError::kNullPointer);
  return toResult(categories_.checkReady() && categories_.tree().addAllAbove(ids, id));
}

HRESULT CCommonDatabase::addCategoryDescendants(int32_t id, AliasMode mode, Handle ids) {
  if (!ids) return fail(CatalogError::kNullPointer);
  return toResult(categories_.checkReady() && categories_.tree().addAllKids(ids, id, mode));
}

HRESULT CCommonDatabase::getRelatedOriginal(int32_t id, int32_t* originalID) {
  if (!originalID) return fail(CatalogError::kNullPointer);
  if (!categories_.checkReady()) return E_FAIL;
  if (categories_.tree().getAliasOriginal(id)) *originalID = categories_.tree().getAssigned(id);
  return S_OK;
}

HRESULT CCommonDatabase::getRelatedCategories(std::span<const int32_t> categories, std::vector<int32_t>* related) {
  if (!related) return fail(CatalogError::kNullPointer);
  if (!categories_.checkReady()) return E_FAIL;
  *related = categories_.tree().getAllAliases(categories);
  return S_OK;
}

HRESULT CCommonDatabase::rebuildCategoryCache() { return rebuildCategoryCache(nullptr); }

HRESULT CCommonDatabase::rebuildCategoryCache(IProgress* progress) {
  return toResult(changing([&] {
    const bool reloaded = SUCCEEDED(announceCategoryTreeReset()) && categories_.reloadCategories(progress);
    if (reloaded) categoriesDamaged_ = false;
    return SUCCEEDED(announceCategoryTreeReset()) && reloaded;
  }));
}

HRESULT CCommonDatabase::announceCategoryTreeReset() {
  return toResult(checkOpen() && (!categories_.isLoaded() || announce(&INotifyDBCategories::categoryTreeReset)));
}

HRESULT CCommonDatabase::collectSubtreeBottomUp(int32_t id, IUnsortedIDList* ids) {
  return toResult(categories_.checkReady() &&
                  reading([&] { return SUCCEEDED(append(subtreeBottomUp(categories_.tree(), id), ids)); }));
}

HRESULT CCommonDatabase::collectSubtreeTopDown(int32_t id, IUnsortedIDList* ids) {
  return categories_.checkReady() ? append(categories_.tree().getThisAndAllKids(id), ids) : E_FAIL;
}

HRESULT CCommonDatabase::getCategoryInfo(int32_t id, int32_t* parentID, uint32_t* flags, int32_t* originalID,
                                         CXString* name) {
  if (!categories_.checkReady()) return E_FAIL;
  const auto keyword = categories_.tree().getKeyword(id);
  if (!keyword) return fail(CatalogError::kNoSuchCategory);
  if (parentID) *parentID = keyword->parentID;
  if (flags) *flags = keyword->flags;
  if (originalID && keyword->isRelated()) *originalID = keyword->originalID;
  if (name) *name = keyword->name;
  return S_OK;
}

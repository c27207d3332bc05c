// Text exports of a CMultiCatalogCollection.
#include "cataloging/tag/tag_context.h"
#include "model/collection/binding.h"
#include "model/collection/catalog_entries.h"
#include "operations/selection/selection_helper.h"

namespace {

/// For an export of the categories themselves they are counted, and those that the user has hidden are among them.
std::optional<CListOf<tSimpleCategoryRec>> listCategories(IAssetTagSuperCollection* records, bool counted) {
  const auto entries = listCatalogs(records);
  if (!entries) return std::nullopt;
  CListOf<tSimpleCategoryRec> list;
  for (const CatalogEntry& entry : *entries) {
    int32_t count = 0;
    const auto tree = counted ? cataloging::categoriesInUse(entry.catalog, entry.categories) : entry.categories;
    if (counted && (!tree || FAILED(tree->countCategories(true, &count)))) return std::nullopt;
    list.append({tree, entry.catalog, entry.id, count});
  }
  return list;
}

}  // namespace

bool CMultiCatalogCollection::exportRecords(const CXString& path, bool utf8) {
  const auto binding = open();
  CAppEnv* environment = nullptr;
  if (!binding || !binding->session->getDefaultAppEnvByCatalogName({}, &environment)) return false;
  auto categories = listCategories(binding->records, false);
  return categories && CSelectionHelper(this, &*categories, true, nullptr)
                           .ExportSelectedAssetTags(environment, osFileSpec(path), true, false, utf8);
}

bool CMultiCatalogCollection::exportCategories(const CXString& path, bool utf8) {
  const auto binding = open();
  CAppEnv* environment = nullptr;
  if (!binding || !binding->session->getDefaultAppEnvByCatalogName({}, &environment)) return false;
  auto categories = listCategories(binding->records, true);
  return categories && CSelectionHelper(this, &*categories, true, nullptr)
                           .ExportSelectedCategoriesSC(environment, osFileSpec(path), nullptr, false, utf8, false);
}

bool CMultiCatalogCollection::doAction(const CXString& action, CAsset* asset, IAssetAccessCollection2* assets) {
  const std::scoped_lock membership(membershipLock_);
  const auto binding = open();
  return binding && CSelectionHelper(binding->session, binding->records, nullptr, true, nullptr)
                        .AssetActionForAllAssets(action, asset, assets);
}

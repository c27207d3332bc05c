// The catalogs of a super collection, and the queries that are put to them. No state.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"

struct CatalogEntry {
  int32_t id = 0;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ICategories> categories;
};

/// In the collection's order.
std::optional<std::vector<CatalogEntry>> listCatalogs(IAssetTagSuperCollection* records);

/// The ID that its server has for a catalog; nothing for a local one.
std::optional<int32_t> serverDatabaseID(ICatalog* catalog);

/// For the records that are in any, or in all, of the categories. Without a category it finds nothing.
CInterfacePtr<IQuery> newCategoryQuery(std::span<const int32_t> categoryIDs, Combination combination, int32_t flags);

#include "model/collection/catalog_entries.h"

#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/fields/table_names.h"
#include "services/databases/catalog_utilities.h"

std::optional<std::vector<CatalogEntry>> listCatalogs(IAssetTagSuperCollection* records) {
  int32_t count = 0;
  if (!records || FAILED(records->countCatalogs(&count))) return std::nullopt;
  std::vector<CatalogEntry> entries;
  for (int32_t index = 0; index < count; ++index) {
    CatalogEntry& entry = entries.emplace_back();
    if (FAILED(records->getIndCatalog(index, entry.catalog.out(), &entry.id, nullptr, entry.categories.out()))) {
      return std::nullopt;
    }
  }
  return entries;
}

std::optional<int32_t> serverDatabaseID(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  if (FAILED(catalog->getDatabase(database.out()))) return std::nullopt;
  const auto remote = database.as<IRemoteDatabase>();
  int32_t id = 0;
  if (!remote || FAILED(remote->getDatabaseID(&id))) return std::nullopt;
  return id;
}

CInterfacePtr<IQuery> newCategoryQuery(std::span<const int32_t> categoryIDs, Combination combination, int32_t flags) {
  const auto query = newRecordQuery(categoryIDs.empty() ? QueryType::kNoRecords : QueryType::kByConditions);
  if (!query) return nullptr;
  const CXString table = table_name::kAssetRecords;
  Combination joint = Combination::kOr;
  for (const int32_t id : categoryIDs) {
    if (FAILED(query->addLinkCondition(joint, &table, table_name::kCategories, table_name::kRecordCategoryRelations,
                                       QueryOperator::kEqual, id, nullptr, flags))) {
      return nullptr;
    }
    joint = combination;
  }
  return query;
}

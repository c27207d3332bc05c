#include "services/databases/category_deletion.h"

#include "interfaces/database/category_deletion.h"
#include "services/databases/catalog_utilities.h"

bool duCheckCategoryDeletion(ICatalog* catalog, int32_t category) {
  const auto server = databaseOf(catalog).as<ICategoryDeletion>();
  return !server || SUCCEEDED(server->checkCategoryDeletion(category));
}

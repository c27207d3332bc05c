// Taking categories out of a catalog: into a file, into another place, or away for good. Callers check permissions.
#pragma once

#include <optional>

#include "model/fields/catalog_references.h"
#include "operations/exchange/export.h"

namespace category_transfer {

/// The file is replaced only once the export is whole.
bool exportToFile(const CatalogReferences& held, CExport::CategoryChoice chosen, const CXString& path, bool utf8);

/// Copies a category of any catalog, with the permissions that it has there. Answers the ID of the top copy.
std::optional<int32_t> copy(CAppEnv* env, ICatalog* sourceCatalog, ICategories* sourceTree, int32_t sourceID,
                            const CatalogReferences& target, int32_t parentID);

/// Deletes first the aliases, then the categories below, each in the same way. What was deleted before a failure stays
/// deleted.
bool deleteWithDependents(CAppEnv* env, const CatalogReferences& held, int32_t id);

}  // namespace category_transfer

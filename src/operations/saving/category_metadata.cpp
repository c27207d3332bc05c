/*
 * Passes the reading, writing and removing of category metadata on to the bridges through
 * callMetadataModules. Each operation has a form that takes a finished values object and one that
 * takes the categories, wraps them in a temporary object and calls the first. Writing and removing
 * go through hasMetadata, which keeps the root away from the bridges, while reading passes any
 * category on.
 */
#include "operations/saving/category_metadata.h"

#include "interfaces/catalog/category_information.h"
#include "model/categories/category_information.h"
#include "operations/operations_error.h"
#include "operations/saving/metadata_modules.h"

namespace {

// Callers pass the result on as a temporary, which lives until the bridges have returned.
CInterfacePtr<ICategoryInformation> valuesOf(CAppEnv* env, ICatalog* catalog, ICategories* categories) {
  return makeObject<CCategoryInformation>(categories, catalog, env);
}

/// The root has no metadata, and a missing catalog is reported.
bool hasMetadata(ICatalog* catalog, int32_t category) {
  return (catalog || reportError(DataError::kNoCatalog)) && category != 0;
}

}  // namespace

bool duReadCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category) {
  return callMetadataModules(env, catalog, values, [&](auto* bridge, auto reference) {
    return bridge->ReadCategoryMetadata(reference, category, values);
  });
}

bool duWriteCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category) {
  // For the root this is true without any bridge being called.
  return !hasMetadata(catalog, category) ||
         callMetadataModules(env, catalog, values, [&](auto* bridge, auto reference) {
           return bridge->WriteCategoryMetadata(reference, category, values);
         });
}

bool duWriteCategoryMetadataTo(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category,
                               IAssetAccess* asset) {
  return !hasMetadata(catalog, category) ||
         callMetadataModules(env, catalog, values, [&](auto* bridge, auto reference) {
           return bridge->WriteCategoryMetadataTo(reference, category, values, asset);
         });
}

bool duRemoveCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category) {
  // The root counts as done, a missing catalog as a failure.
  if (!hasMetadata(catalog, category)) return catalog != nullptr;
  return callMetadataModules(env, catalog, values, [&](auto* bridge, auto reference) {
    return bridge->RemoveCategoryMetadata(reference, category, values);
  });
}

bool duReadCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category) {
  return duReadCategoryMetadata(env, catalog, valuesOf(env, catalog, categories), category);
}

bool duWriteCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category) {
  // Checked before valuesOf, so that no values object is made for the root.
  return !hasMetadata(catalog, category) ||
         duWriteCategoryMetadata(env, catalog, valuesOf(env, catalog, categories), category);
}

bool duWriteCategoryMetadataTo(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category,
                               IAssetAccess* asset) {
  // The root is caught by the called form, after the values object has been made.
  return duWriteCategoryMetadataTo(env, catalog, valuesOf(env, catalog, categories), category, asset);
}

bool duRemoveCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category) {
  return !hasMetadata(catalog, category) ||
         duRemoveCategoryMetadata(env, catalog, valuesOf(env, catalog, categories), category);
}

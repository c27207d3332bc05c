// Lets the metadata bridges read, write and remove what they keep about a category. Each call stops at the first
// bridge that fails, and is a success when there is none.
#pragma once

#include <cstdint>

struct CAppEnv;
struct IAssetAccess;
struct ICatalog;
struct ICategories;
struct ICategoryInformation;

bool duReadCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category);
bool duWriteCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category);
bool duWriteCategoryMetadataTo(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category,
                               IAssetAccess* asset);
bool duRemoveCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategoryInformation* values, int32_t category);

bool duReadCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category);
bool duWriteCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category);
bool duWriteCategoryMetadataTo(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category,
                               IAssetAccess* asset);
bool duRemoveCategoryMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t category);

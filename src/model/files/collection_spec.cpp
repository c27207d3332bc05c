/*
 * Stores a window's layouts and, if asked, its categories in a pack and reads them back. The first
 * step that fails ends either method, so a failed load can leave some members new and others old.
 */
#include "model/files/collection_spec.h"

#include "base/values/pack_access.h"
#include "model/files/collection_file.h"
#include "model/files/collection_keys.h"

using namespace collection_file;

bool CCollectionSpec::SaveToPack(IPack* pack, const CatalogIDList* catalogs, bool withCategories) const {
  // A missing layout writes no key and is no failure.
  if (normalLayout && !packs::put(pack, kNormalLayout, normalLayout.get())) return false;
  if (paletteLayout && !packs::put(pack, kPaletteLayout, paletteLayout.get())) return false;
  return !withCategories || (CCollectionFileMCC::saveExpandedCategories(catalogs, expandedCategories, pack) &&
                             CCollectionFileMCC::saveCategoryCollection(catalogs, categoryCollection, pack));
}

bool CCollectionSpec::LoadFromPack(IPack* pack, const CatalogIDList* catalogs, bool withCategories) {
  // A pack without layouts must leave none from an earlier load.
  normalLayout.release();
  paletteLayout.release();
  if (!packs::readIfPresent(pack, kNormalLayout, &normalLayout)) return false;
  if (!packs::readIfPresent(pack, kPaletteLayout, &paletteLayout)) return false;
  return !withCategories || (CCollectionFileMCC::loadExpandedCategories(catalogs, &expandedCategories, pack) &&
                             CCollectionFileMCC::loadCategoryCollection(catalogs, &categoryCollection, pack));
}

// What a collection file keeps about the collection's window. A plain value; copies share their packs.
#pragma once

#include <map>

#include "base/text/cxstring.h"
#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/values/pack.h"

/// The ID of the catalog at each position of a saved collection.
using CatalogIDList = CListOf<int32_t>;
/// In a `CatalogIDList`: the catalog could not be opened. As a saved position: the catalog was not saved.
inline constexpr int32_t kSkippedCatalog = -1;

/// For each catalog, the IDs of the categories that the window shows.
using CategoryCollection = CListOf<CListOf<int32_t>>;

class CCollectionSpec {
 public:
  bool SaveToPack(IPack* pack, const CatalogIDList* catalogs, bool withCategories) const;
  bool LoadFromPack(IPack* pack, const CatalogIDList* catalogs, bool withCategories);

  /// Pairs of catalog ID and category ID.
  CListOf<tRecordRec> expandedCategories;
  CategoryCollection categoryCollection;
  CInterfacePtr<IPack> normalLayout;
  CInterfacePtr<IPack> paletteLayout;

  /// After a load, the two things that `CCollectionFileMCC::loadCollectionFromPack` needs to restore the records.
  CInterfacePtr<IPack> filePack;
  CatalogIDList catalogIDs;
  /// By catalog ID: where the open copy lies, for those that people have just chosen between two.
  std::map<int32_t, CXString> askedCopies;
};

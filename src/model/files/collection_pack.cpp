/*
 * Writes a collection's records and category lists into a pack and restores them from it. On
 * saving, catalog IDs are replaced by positions in a catalog list, and on loading the positions
 * become the IDs in the list given then, so the two lists may hold different IDs for the same
 * catalogs. Creation dates are kept by position as well, which is why both directions hand them
 * pairs that hold positions.
 */
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/fields/table_names.h"
#include "model/files/collection_file.h"
#include "model/files/collection_keys.h"
#include "model/files/record_dates.h"
#include "services/values/found_records.h"

namespace {

using namespace collection_file;

// An odd value at the end is dropped: five values give two pairs.
CListOf<tRecordRec> toPairs(const std::vector<int32_t>& values) {
  std::vector<tRecordRec> pairs(values.size() / 2);
  for (size_t index = 0; index < pairs.size(); ++index) pairs[index] = {values[2 * index], values[2 * index + 1]};
  return CListOf<tRecordRec>(std::move(pairs));
}

// `pairs` is a copy, so the caller's list keeps its catalog IDs.
bool putPairs(IPack* pack, FourCC key, const CatalogIDList* catalogs, CListOf<tRecordRec> pairs) {
  static_assert(sizeof(tRecordRec) == 2 * sizeof(int32_t));
  CCollectionFileMCC::mapToCatalogIndex(catalogs, &pairs);
  const auto size = static_cast<int32_t>(pairs.size() * sizeof(tRecordRec));
  return SUCCEEDED(pack->recPutData(key, pack_type::kLong, pairs.data(), size));
}

/// Without `catalogs`, a position is a catalog's ID.
RecordDates::CatalogAt catalogsOf(IAssetTagSuperCollection* tags, const CatalogIDList* catalogs) {
  // The function keeps copies of both pointers, so what they point to must outlive it.
  return [=](int32_t position) {
    const ErrorSilencer mayHaveGone;
    CInterfacePtr<ICatalog> catalog;
    if (!catalogs || catalogs->holds(position)) {
      tags->getCatalogByID(catalogs ? (*catalogs)[position] : position, catalog.out(), nullptr, nullptr);
    }
    return catalog;
  };
}

bool readPairs(IPack* pack, FourCC key, const CatalogIDList* catalogs, CListOf<tRecordRec>* pairs) {
  std::vector<int32_t> values;
  if (!packs::readIfPresent(pack, key, &values)) return false;
  *pairs = toPairs(values);
  // The result is not passed on: pairs from the first unknown position on are cut off, and reading
  // still succeeds.
  CCollectionFileMCC::mapToCatalogID(catalogs, pairs);
  return true;
}

template <class Collection>
bool emptyIntoFreeOrder(Collection* collection) {
  // The search finds nothing and replaces what the collection holds, so this has to come before
  // records are added.
  const auto query = newQuery(table_name::kAssetRecords);
  return query && SUCCEEDED(query->setQueryType(QueryType::kNoRecords)) &&
         SUCCEEDED(collection->findRecords({tQueryRec{kAllCatalogs, query}}, tQueryCombine::kReplace)) &&
         SUCCEEDED(collection->setFreesorted());
}

bool readIDs(IPack* list, int32_t index, CListOf<int32_t>* ids) {
  FourCC type = 0;
  int32_t size = 0;
  // Without a buffer the call only tells the size, by which the list is then sized.
  if (FAILED(list->listGetData(index, &type, nullptr, &size))) return false;
  if (size % sizeof(int32_t) != 0) return fail(Error::kBadArgument);
  ids->items().resize(size / sizeof(int32_t));
  return ids->empty() || SUCCEEDED(list->listGetData(index, &type, ids->data(), &size));
}

}  // namespace

void CCollectionFileMCC::mapToCatalogIndex(const CatalogIDList* catalogs, CListOf<tRecordRec>* pairs) {
  if (!catalogs) return;
  std::optional<int32_t> lastID;
  int32_t position = kSkippedCatalog;
  for (tRecordRec& pair : *pairs) {
    // Pairs of one catalog that follow each other share one lookup. With the list {10, 20, 30},
    // the IDs 10, 77, 20 become 0, -1, 1.
    if (pair.catalogID != lastID) position = catalogs->getIndex(pair.catalogID);
    // The next pair is compared with the old ID, not with the position that takes its place.
    lastID = std::exchange(pair.catalogID, position);
  }
}

// Moves the kept pairs to the front of the same list. `kept` never passes the pair being read, so
// nothing unread is overwritten. With {5, -1, 6}, the positions 0, -1, 1, 2 leave the IDs 5 and 6.
bool CCollectionFileMCC::mapToCatalogID(const CatalogIDList* catalogs, CListOf<tRecordRec>* pairs) {
  if (!catalogs) return true;
  int32_t kept = 0;
  bool whole = true;
  for (const tRecordRec pair : *pairs) {
    // Must come before the range check, which could take the marker for a bad position and end the
    // loop.
    if (pair.catalogID == kSkippedCatalog) continue;
    whole = catalogs->holds(pair.catalogID);
    if (!whole) break;
    const int32_t catalogID = (*catalogs)[pair.catalogID];
    if (catalogID != kSkippedCatalog) (*pairs)[kept++] = {catalogID, pair.recordID};
  }
  pairs->items().resize(kept);
  return whole;
}

bool CCollectionFileMCC::saveCollectionToPack(IAssetTagSuperCollection* tags, ISuperCollection* records,
                                              const CatalogIDList* catalogs, IPack* pack) {
  if (!tags && !records) return false;
  auto found = tags ? readFoundRecords(*tags) : readFoundRecords(*records);
  if (!found) return false;
  CListOf<tRecordRec> pairs(std::move(*found));
  if (!putPairs(pack, kRecords, catalogs, pairs)) return false;
  if (!tags) return true;
  // The dates are noted under the same positions that `kRecords` has.
  mapToCatalogIndex(catalogs, &pairs);
  return RecordDates().put(pack, pairs.items(), catalogsOf(tags, catalogs));
}

bool CCollectionFileMCC::loadCollectionFromPack(IAssetTagSuperCollection* tags, ISuperCollection* records,
                                                const CatalogIDList* catalogs, IPack* pack) {
  if (!packs::has(pack, kRecords)) return true;
  CListOf<tRecordRec> pairs;
  if (!readPairs(pack, kRecords, nullptr, &pairs)) return false;
  // Has to run before the mapping, since the dates are noted by position.
  if (tags) RecordDates(pack).removeReplaced(pairs.items(), catalogsOf(tags, catalogs));
  mapToCatalogID(catalogs, &pairs);

  int32_t added = 0;
  if (tags &&
      (!emptyIntoFreeOrder(tags) || FAILED(tags->addRecordsWithProgress(pairs.data(), pairs.count(), &added)))) {
    return false;
  }
  return !records ||
         (emptyIntoFreeOrder(records) && SUCCEEDED(records->addAssetTagsByID(pairs.data(), pairs.count(), &added)));
}

bool CCollectionFileMCC::saveExpandedCategories(const CatalogIDList* catalogs, const CListOf<tRecordRec>& categories,
                                                IPack* pack) {
  // No key is written for an empty list, and loading takes a missing key as an empty list.
  return pack && (categories.empty() || putPairs(pack, kExpandedCategories, catalogs, categories));
}

bool CCollectionFileMCC::loadExpandedCategories(const CatalogIDList* catalogs, CListOf<tRecordRec>* categories,
                                                IPack* pack) {
  categories->removeAll();
  return pack && readPairs(pack, kExpandedCategories, catalogs, categories);
}

bool CCollectionFileMCC::saveCategoryCollection(const CatalogIDList* /*catalogs*/, const CategoryCollection& categories,
                                                IPack* pack) {
  if (!pack || categories.empty()) return pack != nullptr;
  const auto list = newListPack();
  if (!list) return false;
  // A list's place is its catalog's position, so empty lists are written too.
  for (const CListOf<int32_t>& ids : categories) {
    const auto size = static_cast<int32_t>(ids.size() * sizeof(int32_t));
    if (FAILED(list->listAppendData(pack_type::kLong, ids.data(), size))) return false;
  }
  return packs::put(pack, kCategoryCollection, list.get());
}

bool CCollectionFileMCC::loadCategoryCollection(const CatalogIDList* catalogs, CategoryCollection* categories,
                                                IPack* pack) {
  categories->removeAll();
  CInterfacePtr<IPack> list;
  if (!pack || !packs::readIfPresent(pack, kCategoryCollection, &list)) return false;
  for (int32_t position = 0, count = packs::count(list); position < count; ++position) {
    if (catalogs && !catalogs->holds(position)) return fail(Error::kBadArgument);
    // Later lists move up, so that the result has only opened catalogs: with {5, -1, 6}, the third
    // list becomes the second.
    if (catalogs && (*catalogs)[position] == kSkippedCatalog) continue;
    CListOf<int32_t> ids;
    if (!readIDs(list, position, &ids)) return false;
    categories->append(std::move(ids));
  }
  return true;
}

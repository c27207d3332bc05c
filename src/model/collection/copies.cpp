// Copies of a CMultiCatalogCollection, its file, and the collection sets that fill it.
#include "base/values/value_objects.h"
#include "model/collection/binding.h"
#include "model/collection/catalog_entries.h"
#include "model/files/collection_file.h"
#include "model/files/saved_collection.h"
#include "model/record/records_error.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "services/sets/collection_sets.h"

namespace {

/// Records of catalogs that the copy lacks are left out.
std::vector<tRecordRec> translate(std::span<const tRecordRec> records, const CSparseArray<int32_t>& newIDs) {
  std::vector<tRecordRec> translated;
  translated.reserve(records.size());
  for (const tRecordRec& record : records) {
    if (const int32_t* catalogID = newIDs.find(record.catalogID)) translated.push_back({*catalogID, record.recordID});
  }
  return translated;
}

bool holdsEveryRecord(CMultiCatalogCollection* collection, size_t count) {
  int32_t total = 0;
  return collection->countTotalRecords(&total) && static_cast<size_t>(total) == count;
}

}  // namespace

bool CMultiCatalogCollection::newEmptyCollection(CMultiCatalogCollection** collection) {
  const auto binding = open();
  if (!binding) return false;
  return binding->server ? binding->server->newMultiCatalogCollection(collection)
                         : binding->session->newMultiCatalogCollection(collection);
}

bool CMultiCatalogCollection::clone(CMultiCatalogCollection** copy) {
  *copy = nullptr;
  CRefPtr<CMultiCatalogCollection> made;
  int32_t count = 0;
  if (!newEmptyCollection(made.out()) || !countCatalogs(&count)) return false;
  for (int32_t index = 0; index < count; ++index) {
    CRefPtr<CCatalogCollection> member;
    CRefPtr<CCatalogCollection> twin;
    if (!getCatalogCollection(index, member.out()) || !member->cloneCatalogCollection(twin.out()) ||
        !made->addCatalogCollection(twin)) {
      return false;
    }
  }
  return giveRef(made, copy);
}

bool CMultiCatalogCollection::copyCatalogsInto(CMultiCatalogCollection* copy, CSparseArray<int32_t>* newIDs) {
  const auto binding = open();
  const auto entries = binding ? listCatalogs(binding->records) : std::nullopt;
  return entries && std::ranges::all_of(*entries, [&](const CatalogEntry& entry) {
           int32_t* newID = &(*newIDs)[entry.id];
           bool served = false;
           if (FAILED(entry.catalog->getIsRemote(&served))) return false;
           if (!served) return copy->addCatalog(entry.catalog, newID);
           const auto databaseID = serverDatabaseID(entry.catalog);
           return databaseID && copy->addRemoteCatalogByID(binding->server, *databaseID, newID);
         });
}

bool CMultiCatalogCollection::clone(CMultiCatalogCollection** copy, bool keepFound,
                                    std::span<const tRecordRec> records) {
  *copy = nullptr;
  CRefPtr<CMultiCatalogCollection> made;
  CSparseArray<int32_t> newIDs;
  if (!newEmptyCollection(made.out()) || !copyCatalogsInto(made, &newIDs)) return false;

  if (newIDs.empty()) return giveRef(made, copy);

  std::vector<tRecordRec> found;
  if (keepFound) {
    if (!getFoundRecords(&found)) return false;
    records = found;
  } else if (holdsEveryRecord(this, records.size()) && holdsEveryRecord(made, records.size())) {
    return giveRef(made, copy);
  }
  return made->findNoRecords() && (!keepFound || made->setFreesorted()) &&
         made->addRecords(translate(records, newIDs), nullptr, false) && giveRef(made, copy);
}

bool CMultiCatalogCollection::save(const CXString& path) {
  const auto file = open() ? newFileRef(path) : nullptr;
  const auto isOwn = file_.path.isEmpty() ? std::optional(false) : SavedCollection::isOwnFile(file_.path, path);
  if (!file || !isOwn) return false;
  if (!*isOwn) return CCollectionFileMCC::Save(nullptr, this, file);
  const auto status = platform::fileStatus(path.toUtf8());
  const bool hasMore = file_.hasMore || !status || !file_.status || !status->isSameState(*file_.status);
  if (hasMore) {
    SavedCollection saved(path, this, {}, [] {});
    if (!saved.takeShownRecords(&file_.records) || !saved.save(nullptr)) return false;
  } else if (!CCollectionFileMCC::Save(nullptr, this, file)) {
    return false;
  }
  return noteFile(path, platform::fileStatus(path.toUtf8()), hasMore);
}

bool CMultiCatalogCollection::noteFile(const CXString& path, const std::optional<platform::FileStatus>& status,
                                       bool hasMore) {
  file_ = {path, status, hasMore, {}};
  return getFoundRecords(&file_.records);
}

bool CMultiCatalogCollection::addCatalogsFromCollectionSet(const CXString& setName) {
  const auto binding = open();
  if (!binding) return false;
  if (!binding->server) return fail(RecordsError::kNotOnServer);
  CRefPtr<CCollectionSets> sets;
  CRefPtr<CCollectionSet> set;
  CListOf<int32_t> databaseIDs;
  CRefPtr<CServerCatalogs> catalogs;
  if (!CCollectionSets::createCollectionSets(binding->session, false, sets.out()) ||
      !sets->getSet(setName, set.out()) || !set->getListOfDatabaseIDs(binding->server, &databaseIDs) ||
      !binding->server->getServerCatalogs(catalogs.out())) {
    return false;
  }
  for (const int32_t databaseID : databaseIDs) {
    if (databaseID < 0) continue;
    if (CRefPtr<CServerCatalog> listed; !catalogs->getServerCatalogByID1(databaseID, listed.out())) return false;
    // A catalog that cannot be opened, or cannot join, does not keep the others out.
    addRemoteDatabase(databaseID, nullptr);
  }
  return true;
}

bool CMultiCatalogCollection::fillFromCollectionSet(const CXString& setName, CCollectionSpec* spec,
                                                    tFillFromSetMode mode, bool addCatalogs) {
  if ((addCatalogs && !addCatalogsFromCollectionSet(setName)) ||
      !call(&IAssetTagSuperCollection6::fillFromCollectionSet, setName, spec, mode)) {
    return false;
  }
  forgetFormerResult();
  return true;
}

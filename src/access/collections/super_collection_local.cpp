// Catalogs joining and leaving.
#include "access/collections/super_collection_local.h"

#include <array>

#include "access/access_error.h"
#include "access/collections/new_super_collection.h"
#include "access/notify/listening.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "services/databases/catalog_utilities.h"

namespace {

// The ID comes from the remote database if there is one, otherwise from the serial of the direct
// database. A database that offers neither interface is a bad argument.
HRESULT getCatalogID(ICatalog* catalog, int32_t* id) {
  CInterfacePtr<IDatabase> database;
  if (FAILED(catalog->getDatabase(database.out()))) return E_FAIL;
  if (const auto remote = database.as<IRemoteDatabase>()) return remote->getDatabaseID(id);
  if (const auto direct = database.as<IDirectDatabase>()) return direct->getSerial(id);
  return fail(AccessError::kBadArgument);
}

}  // namespace

CInterfacePtr<ISuperCollection> newLocalSuperCollection() { return makeObject<CSuperCollectionLocal>(); }

HRESULT CSuperCollectionLocal::addCatalog(ICatalog* catalog, int32_t* catalogID) {
  if (!catalog) return fail(AccessError::kBadArgument);
  int32_t id = 0;
  if (FAILED(getCatalogID(catalog, &id))) return E_FAIL;
  // Given before the catalog is attached, so it is set even when attaching fails. Callers have to
  // go by the result.
  if (catalogID) *catalogID = id;

  const auto everything = newRecordQuery(QueryType::kAllRecords);
  CInterfacePtr<IAssetTagCollection> collection;
  if (!everything || FAILED(catalog->newAssetTagCollection(everything, collection.out()))) return E_FAIL;
  return attach(catalog, id, collection);
}

// Listens first, then adds the fields and reads the records, and makes the catalog a member only
// when nothing can fail any more.
HRESULT CSuperCollectionLocal::attach(ICatalog* catalog, int32_t catalogID, IAssetTagCollection* collection) {
  if (!catalog || !collection) return fail(AccessError::kBadArgument);
  const tCollectionRec member{catalogID, catalog, collection, nullptr};
  // Opened before listening starts, so it also spans what is told while the records are read.
  const ItemList::Reading reading(items_);
  ++joining_;
  const ScopeGuard joined([&] { --joining_; });
  // Runs on each early return and also copes with half the steps done. It is declared after joined
  // and so runs before it, while joining_ is still raised. The member is not in the list yet, so
  // memberRemoved can find only an earlier one with the same ID.
  ScopeGuard undo([&] {
    const ErrorSilencer silence;
    memberRemoved(member);
    collection->close();
  });

  const auto numbered = queryInterface<ISetSuperCollection>(collection);
  if ((numbered && FAILED(numbered->setCatalogID(catalogID))) || !listenTo(collection)) return E_FAIL;
  if (!layout_.appendAllFields(catalog, catalogID)) return E_FAIL;
  const auto recordIDs = member.recordIDs();
  if (!recordIDs) return E_FAIL;
  const auto counted = queryInterface<ICatalog2>(catalog);
  // This is the last step that can fail, so undo never has a reference to give back.
  if (counted && FAILED(counted->addOpenReference())) return E_FAIL;

  undo.dismiss();
  // Has to be asked before appendMember, after which the answer would be yes for every catalog. A
  // catalog that joins again adds its records to those listed instead of replacing them.
  const bool joinsAgain = findMember(catalogID).has_value();
  appendMember(member);
  loadItems(reading, catalogID, *recordIDs, !joinsAgain);
  return S_OK;
}

// A collection that is no update source has nothing to listen to, which counts as success.
bool CSuperCollectionLocal::listenTo(IAssetTagCollection* collection) {
  return !queryInterface<IUpdateSource>(collection) ||
         listening::start<INotifySuperCollectionRecords, INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC,
                          INotifyDBPropertiesSC>(collection, this);
}

// The interfaces must be the same as in listenTo, or some would stay connected.
void CSuperCollectionLocal::stopListeningTo(IAssetTagCollection* collection) {
  listening::stop<INotifySuperCollectionRecords, INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC,
                  INotifyDBPropertiesSC>(collection, this);
}

// The member must no longer be in the list of members, or it would be found below as its own twin.
// Fields and items are removed by catalog ID, which takes those of a twin as well, so they are
// added again afterwards.
void CSuperCollectionLocal::memberRemoved(const tCollectionRec& member) {
  stopListeningTo(member.collection);
  layout_.removeAllFields(member.catalogID);
  loadItems(ItemList::Reading(items_), member.catalogID, {}, true);

  // The catalog may be a member a second time.
  if (const auto twin = findMember(member.catalogID)) {
    layout_.appendAllFields(twin->catalog, twin->catalogID);
    loadCatalogRecords(twin->catalogID, false);
  }
}

// Counts the records in the catalogs, not the items now listed. A member without a list of visible
// records counts with its whole table, and one that can't be asked is left out while the result
// stays S_OK.
HRESULT CSuperCollectionLocal::getTotalCount(int32_t* count) {
  if (!count) return fail(AccessError::kNullResult);
  *count = 0;
  for (const tCollectionRec& member : members()) {
    int32_t records = 0;
    CInterfacePtr<IIDList> visible;
    if (FAILED(getVisibleRecords(member.catalogID, visible.out()))) continue;
    if (SUCCEEDED(visible ? visible->getCount(&records) : member.collection->countTableRecords(&records))) {
      *count += records;
    }
  }
  return S_OK;
}

HRESULT CSuperCollectionLocal::clone(ISuperCollection** copy) {
  if (!copy) return fail(AccessError::kNullResult);
  *copy = nullptr;
  // The copy gets its own clone of each member's collection, and attach reads the records from
  // that.
  const auto made = makeObject<CSuperCollectionLocal>();
  for (const tCollectionRec& member : members()) {
    CInterfacePtr<IAssetTagCollection> records;
    if (FAILED(member.collection->clone(records.out())) ||
        FAILED(made->attach(member.catalog, member.catalogID, records))) {
      // Detaches the members that were attached before the failure, so the unfinished copy lets go
      // of them; the caller gets null.
      made->removeAllCatalogs();
      return E_FAIL;
    }
  }
  return made.handOut(copy);
}

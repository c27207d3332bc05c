// How catalogs join and leave a CMultiCatalogCollection, and how they are reached.
#include "framework/mouse/cursor.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_opening.h"
#include "model/collection/binding.h"
#include "model/collection/catalog_entries.h"
#include "model/record/records_error.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "model/session/pictara.h"
#include "services/databases/served_records.h"

namespace {

constexpr int32_t kNoDatabase = -1;

/// A database that cannot be made fit for use is closed.
CInterfacePtr<IDatabase> checkedDatabaseOf(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  if (FAILED(catalog->getDatabase(database.out()))) return nullptr;
  return catalog_opening::makeUsableOrClose(database) ? database : nullptr;
}

bool addLocal(IAssetTagSuperCollection* records, ICatalog* catalog, int32_t* catalogID) {
  const auto database = checkedDatabaseOf(catalog);
  if (!database || FAILED(records->addLocalCatalog(catalog, catalogID))) return false;
  if (!CPictara::g_pIDBPersistenceMgr || SUCCEEDED(CPictara::g_pIDBPersistenceMgr->storeDatabase(database)))
    return true;
  records->removeCatalogByID(*catalogID);
  return false;
}

bool addServed(IAssetTagSuperCollection* records, CServer* server, CCatalogCollection* collection, int32_t databaseID,
               int32_t* catalogID) {
  CInterfacePtr<IUserInfo> user;
  return server->getUserInfo(user.out()) && user &&
         SUCCEEDED(records->addRemoteCatalog(collection->peekICatalog(), collection->peekIAssetTagCollection(), nullptr,
                                             databaseID, catalogID)) &&
         SUCCEEDED(records->setCatalogCategories(*catalogID, collection->peekICategories()));
}

CRefPtr<CCatalogCollection> openServed(CServer* server, int32_t databaseID) {
  CRefPtr<CServerCatalogs> catalogs;
  CRefPtr<CServerCatalog> catalog;
  CRefPtr<CCatalogCollection> collection;
  if (!server) {
    reportError(RecordsError::kNotOnServer);
    return nullptr;
  }
  const bool opened = server->getServerCatalogs(catalogs.out()) &&
                      catalogs->getServerCatalogByID(databaseID, catalog.out()) &&
                      catalog->open(nullptr, collection.out()) && collection->checkConsistency();
  return opened ? collection : nullptr;
}

/// For a catalog that has just joined the super collection.
CRefPtr<CCatalogCollection> newCatalogCollection(CPictaraSession* session, IAssetTagSuperCollection* records,
                                                 ICatalog* catalog, int32_t catalogID) {
  CInterfacePtr<IAssetTagCollection> found;
  const auto shared = queryInterface<ICatalog2>(catalog);
  if (!shared || FAILED(records->getCatalogByID(catalogID, nullptr, found.out(), nullptr))) return nullptr;
  // Counted before there is an owner, which gives the reference back however the rest ends.
  if (FAILED(shared->addOpenReference())) return nullptr;

  CRefPtr<CCatalog> owner;
  CInterfacePtr<ICategories> categories;
  CRefPtr<CCatalogCollection> collection;
  if (!CCatalog::createCatalog(nullptr, session, catalog, true, owner.out())) return nullptr;
  if (FAILED(catalog->newCategories(categories.out()))) return nullptr;
  if (!CCatalogCollection::createCatalogCollection(session, session, owner, found, categories, true, false,
                                                   collection.out())) {
    categories->close();
  }
  return collection;
}

}  // namespace

void CMultiCatalogCollection::appendMember(CCatalogCollection* collection, int32_t catalogID, int32_t* reportedID) {
  Member member{catalogID, collection,
                ChangeWatch::of(collection->peekICatalog(), collection->peekIAssetTagCollection())};
  collection->join();
  forgetSearches();  // All its records are shown, too.
  const std::scoped_lock guard(lock_);
  members_.push_back(std::move(member));
  if (reportedID) *reportedID = catalogID;
}

std::optional<CMultiCatalogCollection::Member> CMultiCatalogCollection::peekMember(int32_t catalogID) {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(members_, catalogID, &Member::catalogID);
  return found == members_.end() ? std::nullopt : std::optional(*found);
}

std::optional<int32_t> CMultiCatalogCollection::memberIDOf(CCatalogCollection* collection) {
  int32_t ownID = 0;
  collection->getCatalogID(&ownID);
  std::unique_lock guard(lock_);
  const std::vector<Member> members = members_;
  guard.unlock();
  const auto found = std::ranges::find_if(members, [&](const Member& member) {
    int32_t id = 0;
    return member.collection.get() == collection ||
           (member.collection->getCatalogID(&id) && id == ownID &&
            areOfOneServer(member.collection->peekIAssetTagCollection(), collection->peekIAssetTagCollection()));
  });
  return found == members.end() ? std::nullopt : std::optional(found->catalogID);
}

bool CMultiCatalogCollection::addCatalogCollection(CCatalogCollection* collection, int32_t* catalogID) {
  const std::scoped_lock membership(membershipLock_);
  const auto binding = open();
  if (!binding) return false;
  if (!collection) return fail(ClassesError::kBadArgument);
  const CInterfacePtr<ICatalog> catalog = collection->peekICatalog();
  bool served = false;
  if (!collection->checkConsistency() || FAILED(catalog->getIsRemote(&served))) return false;
  if (binding->server && !served) return fail(RecordsError::kNotOnServer);
  if (!binding->server && served) return false;

  int32_t id = 0;
  if (!(served ? addServedCollection(*binding, collection, &id) : addLocal(binding->records, catalog, &id))) {
    return false;
  }
  collection->setClosable(false);
  appendMember(collection, id, catalogID);
  return true;
}

bool CMultiCatalogCollection::addServedCollection(const Binding& binding, CCatalogCollection* collection,
                                                  int32_t* catalogID) {
  const CInterfacePtr<ICatalog> catalog = collection->peekICatalog();
  int32_t databaseID = 0;
  if (!catalog || !collection->getCatalogID(&databaseID)) return false;
  if (memberIDOf(collection)) return fail(RecordsError::kAlreadyAMember);
  if (!binding.sets->minimalSetsAvailable(catalog)) {
    CXString name;
    catalog->getCatalogName(&name);
    return fail(RecordsError::kMinimalSetsMissing, name);
  }
  return checkedDatabaseOf(catalog) && addServed(binding.records, binding.server, collection, databaseID, catalogID);
}

bool CMultiCatalogCollection::addCatalog(ICatalog* catalog, int32_t* catalogID) {
  const std::scoped_lock membership(membershipLock_);
  const auto binding = open();
  int32_t id = 0;
  if (!binding || FAILED(binding->records->addLocalCatalog(catalog, &id))) return false;
  const auto collection = newCatalogCollection(binding->session, binding->records, catalog, id);
  if (!collection) {
    binding->records->removeCatalogByID(id);
    return false;
  }
  appendMember(collection, id, catalogID);
  return true;
}

bool CMultiCatalogCollection::addRemoteCatalogByID(CServer* server, int32_t databaseID, int32_t* catalogID) {
  const std::scoped_lock membership(membershipLock_);
  const auto binding = open();
  const auto collection = binding ? openServed(server, databaseID) : nullptr;
  int32_t id = 0;
  if (!collection || !addServed(binding->records, server, collection, databaseID, &id)) return false;
  appendMember(collection, id, catalogID);
  return true;
}

bool CMultiCatalogCollection::addRemoteDatabase(int32_t databaseID, int32_t* catalogID) {
  const auto binding = open();
  const auto collection = binding ? openServed(binding->server, databaseID) : nullptr;
  return collection && addCatalogCollection(collection, catalogID);
}

bool CMultiCatalogCollection::addRemoteDatabases(const CListOf<int32_t>& databaseIDs) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  const std::scoped_lock membership(membershipLock_);
  const auto binding = open();
  const auto members = binding ? listCatalogs(binding->records) : std::nullopt;
  if (!members) return false;
  std::vector<int32_t> present;
  for (const CatalogEntry& member : *members) {
    const auto id = serverDatabaseID(member.catalog);
    if (!id) return false;
    present.push_back(*id);
  }

  bool addedAny = false;
  for (const int32_t id : databaseIDs) {
    if (id == kNoDatabase) continue;
    if (std::ranges::find(present, id) != present.end()) {
      reportError(RecordsError::kAlreadyAMember);
    } else if (addRemoteCatalogByID(binding->server, id, nullptr)) {
      present.push_back(id);
      addedAny = true;
    }
  }
  return addedAny;
}

bool CMultiCatalogCollection::removeCatalogCollection(CCatalogCollection* collection) {
  if (!collection) return fail(ClassesError::kBadArgument);
  const auto catalogID = memberIDOf(collection);
  return catalogID ? removeCatalogCollectionByCatalogID(*catalogID) : fail(RecordsError::kDoesNotApply);
}

bool CMultiCatalogCollection::removeCatalogCollectionByCatalogID(int32_t catalogID) {
  const std::scoped_lock membership(membershipLock_);
  CRefPtr<CCatalogCollection> collection;
  if (!getCatalogCollectionByCatalogID(catalogID, collection.out())) return false;
  if (collection->peekICatalog()) {
    if (!call(&IAssetTagSuperCollection::removeCatalogByID, catalogID)) return false;
  } else {
    // The super collection may have dropped a catalog that has closed.
    const ErrorSilencer quiet;
    call(&IAssetTagSuperCollection::removeCatalogByID, catalogID);
  }

  Member removed;
  {
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find(members_, catalogID, &Member::catalogID);
    if (found == members_.end()) return true;
    removed = std::move(*found);
    members_.erase(found);
  }
  if (collection->leave()) collection->close();
  return true;
}

std::vector<int32_t> CMultiCatalogCollection::closedMembers() {
  const ErrorSilencer quiet;
  std::vector<int32_t> closed;
  const std::scoped_lock guard(lock_);
  for (const Member& member : members_) {
    if (!member.collection->checkConsistency()) closed.push_back(member.catalogID);
  }
  return closed;
}

int32_t CMultiCatalogCollection::removeClosedCatalogs() {
  const ErrorSilencer quiet;
  const std::vector<int32_t> closed = closedMembers();
  for (const int32_t id : closed) removeCatalogCollectionByCatalogID(id);
  return static_cast<int32_t>(closed.size());
}

bool CMultiCatalogCollection::countCatalogs(int32_t* count) {
  return call(&IAssetTagSuperCollection::countCatalogs, count);
}

bool CMultiCatalogCollection::getCatalogCollection(int32_t index, CCatalogCollection** collection) {
  *collection = nullptr;
  // Members that have closed are still there, but not among the catalogs that are counted.
  CListOf<int32_t> ids;
  int32_t catalogID = 0;
  if (!createCatalogMap(&ids)) return false;
  return ids.getAt(index, &catalogID) ? getCatalogCollectionByCatalogID(catalogID, collection)
                                      : fail(RecordsError::kDoesNotApply);
}

bool CMultiCatalogCollection::getCatalogCollectionByCatalogID(int32_t catalogID, CCatalogCollection** collection) {
  *collection = nullptr;
  if (!open()) return false;
  const auto member = peekMember(catalogID);
  return member ? giveRef(member->collection, collection) : reportError(RecordsError::kDoesNotApply);
}

bool CMultiCatalogCollection::getCatalog(int32_t index, CCatalog** catalog) {
  CRefPtr<CCatalogCollection> collection;
  return getCatalogCollection(index, collection.out()) && collection->getCatalog(catalog);
}

bool CMultiCatalogCollection::getCatalogByID(int32_t catalogID, CCatalog** catalog) {
  CRefPtr<CCatalogCollection> collection;
  return getCatalogCollectionByCatalogID(catalogID, collection.out()) && collection->getCatalog(catalog);
}

bool CMultiCatalogCollection::getRecords(int32_t index, CRecords** records) {
  CRefPtr<CCatalogCollection> collection;
  return getCatalogCollection(index, collection.out()) && collection->getRecords(records);
}

bool CMultiCatalogCollection::getRecordsByCatalogID(int32_t catalogID, CRecords** records) {
  CRefPtr<CCatalogCollection> collection;
  return getCatalogCollectionByCatalogID(catalogID, collection.out()) && collection->getRecords(records);
}

bool CMultiCatalogCollection::getCatalogIDs(std::vector<int32_t>* ids) {
  CListOf<int32_t> map;
  if (!createCatalogMap(&map)) return false;
  *ids = std::move(map.items());
  return true;
}

bool CMultiCatalogCollection::getCatalogNames(std::vector<CXString>* names) {
  const auto binding = open();
  const auto entries = binding ? listCatalogs(binding->records) : std::nullopt;
  if (!entries) return false;
  std::vector<CXString> found;
  for (const CatalogEntry& entry : *entries) {
    if (FAILED(entry.catalog->getCatalogName(&found.emplace_back()))) return false;
  }
  *names = std::move(found);
  return true;
}

bool CMultiCatalogCollection::createCatalogMap(IAssetTagSuperCollection* records, CListOf<int32_t>* map) {
  map->removeAll();
  const auto entries = listCatalogs(records);
  if (!entries) return false;
  for (const CatalogEntry& entry : *entries) map->append(entry.id);
  return true;
}

bool CMultiCatalogCollection::createCatalogMap(CListOf<int32_t>* map) {
  const auto binding = open();
  return binding && createCatalogMap(binding->records, map);
}

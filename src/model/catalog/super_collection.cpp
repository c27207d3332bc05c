// A super collection's life, its members and its copies.
#include "model/catalog/super_collection.h"

#include "framework/mouse/cursor.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/catalog_opening.h"
#include "model/collection/allowed_sets.h"
#include "model/server/server.h"
#include "model/session/new_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/databases/catalog_utilities.h"

namespace {

constexpr int32_t kNoDatabase = -1;

CZthSimpleLock liveLock;
std::vector<CSuperCollection*> liveCollections;

/// `kNoDatabase` for a local one.
int32_t servedID(IDatabase* database) {
  const auto remote = queryInterface<IRemoteDatabase>(database);
  int32_t id = kNoDatabase;
  return remote && SUCCEEDED(remote->getDatabaseID(&id)) ? id : kNoDatabase;
}

CXString serverNameOf(ICatalog* catalog) {
  CInterfacePtr<IUserInfo> user;
  CXString name;
  if (SUCCEEDED(catalog->getUserInfo(user.out())) && user) user->getServerName(&name);
  return name;
}

CRefPtr<CServer> logOnAgain(ICatalog* catalog) {
  CInterfacePtr<IUserInfo> user;
  CXString name;
  CXString password;
  CRefPtr<CServer> server;
  if (SUCCEEDED(catalog->getUserInfo(user.out())) && user && SUCCEEDED(user->getUserName(&name)) &&
      SUCCEEDED(user->getPassword(&password))) {
    CServer::connectToServer(serverNameOf(catalog), name, password, nullptr, server.out());
  }
  return server;
}

}  // namespace

template <class Predicate>
bool CSuperCollection::anyCatalog(Predicate matches) {
  int32_t count = 0;
  countCatalogs(&count);
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<ICatalog> catalog;
    int32_t id = 0;
    if (getIndCatalog(index, catalog.out(), &id, nullptr) && matches(catalog.get(), id)) return true;
  }
  return false;
}

bool CSuperCollection::createEmptySuperCollection(CSuperCollection** collection) {
  auto created = makeObject<CSuperCollection>();
  return created->initialize(nullptr, CPictara::g_pILocalDBMgrCommands.as<IDBSuperCollection>()) &&
         giveRef(std::move(created), collection);
}

bool CSuperCollection::PeekICatalogFromExistingSC(IDatabase* database, const CXString* serverName, ICatalog** catalog,
                                                  int32_t* catalogID) {
  const int32_t wantedID = servedID(database);
  const auto takeIfSame = [&](ICatalog* member, int32_t id) {
    const auto candidate = databaseOf(member);
    const bool same = wantedID == kNoDatabase
                          ? isSameObject(candidate, database)
                          : servedID(candidate) == wantedID && serverName && serverNameOf(member) == *serverName;
    if (same) *catalogID = id;
    return same && giveRef(CInterfacePtr(member), catalog);
  };
  const std::scoped_lock guard(liveLock);
  return std::ranges::any_of(liveCollections, [&](CSuperCollection* live) { return live->anyCatalog(takeIfSame); });
}

CSuperCollection::CSuperCollection() : CObjectHeap("SuperCatalogCollection") {}

CSuperCollection::~CSuperCollection() { reset(); }

bool CSuperCollection::initialize(CPictaraSession* session, IDBSuperCollection* source) {
  if (!session) session = CPictaraSession::peekLocalPictaraSession();
  return session && initialize(session, newRecordSet(session, source));
}

bool CSuperCollection::initialize(CPictaraSession* session, IAssetTagSuperCollection* records) {
  reset();
  session_ = session ? session : CPictaraSession::peekLocalPictaraSession();
  records_ = records;
  if (!session_ || !records_) return false;
  sets_ = std::make_unique<AllowedSets>(session_, records_);
  if (!sets_->listen()) return false;
  const std::scoped_lock guard(liveLock);
  liveCollections.push_back(this);
  return true;
}

void CSuperCollection::reset() {
  {
    const std::scoped_lock guard(liveLock);
    std::erase(liveCollections, this);
  }
  sets_.reset();
  if (const auto records = std::move(records_)) records->reset();
  for (const Member& member : std::exchange(members_, {})) member.collection->reset();
  session_.release();
}

bool CSuperCollection::getPictaraSession(CPictaraSession** session) const {
  return records_ && giveRef(session_, session);
}

bool CSuperCollection::addCatalog(ICatalog* catalog, int32_t* catalogID) {
  if (anyCatalog([&](ICatalog* member, int32_t) { return member == catalog; })) {
    return fail(ClassesError::kAlreadyAMember);
  }
  return call(&Records::addLocalCatalog, catalog, catalogID);
}

bool CSuperCollection::newCatalogCollection(ICatalog* catalog, CServer* server, CCatalogCollection** collection) {
  int32_t catalogID = 0;
  const auto isWanted = [&](ICatalog* member, int32_t id) {
    catalogID = id;
    return member == catalog;
  };
  if (!records_) return false;
  return anyCatalog(isWanted) ? wrapMember(catalog, catalogID, server, collection)
                              : reportError(ClassesError::kDoesNotApply);
}

// Each wrapper has an open reference of its own, so a catalog closes with the last of them.
bool CSuperCollection::wrapMember(ICatalog* catalog, int32_t catalogID, CServer* server,
                                  CCatalogCollection** collection) {
  IRef* const parent = server ? static_cast<IRef*>(server) : session_.get();
  CInterfacePtr<IAssetTagCollection> records;
  CRefPtr<CCatalog> wrapper;
  CInterfacePtr<ICategories> categories;
  return getCatalogByID(catalogID, nullptr, records.out()) && catalog_opening::addOpenReference(catalog) &&
         CCatalog::createCatalog(parent, session_, catalog, true, wrapper.out()) &&
         SUCCEEDED(catalog->newCategories(categories.out())) &&
         CCatalogCollection::createCatalogCollection(parent, session_, wrapper, records, categories, true, false,
                                                     collection);
}

bool CSuperCollection::addLocalMember(ICatalog* catalog, int32_t* catalogID) {
  CRefPtr<CCatalogCollection> collection;
  if (!addCatalog(catalog, catalogID)) return false;
  if (!wrapMember(catalog, *catalogID, nullptr, collection.out())) {
    records_->removeCatalogByID(*catalogID);
    return false;
  }
  members_.push_back({*catalogID, collection});
  return true;
}

bool CSuperCollection::newCatalog(IDatabase* database, int32_t* catalogID) {
  CInterfacePtr<IDatabase> opened = database;
  const auto& commands = CPictara::g_pILocalDBMgrCommands;
  if (!records_ || (!opened && (!commands || FAILED(commands->newCatalog(opened.out()))))) return false;
  const auto catalog = catalog_opening::openLocalCatalog(session_, opened);
  if (!catalog) return false;
  const bool added = catalog_opening::announceDatabase(opened) && addLocalMember(catalog, catalogID);
  catalog->close();
  return added;
}

bool CSuperCollection::addDirectCatalog(IDatabase* database, int32_t* catalogID) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  if (!records_ && database) database->closeCatalog();
  return records_ && catalog_opening::makeUsableOrClose(database) && newCatalog(database, catalogID);
}

bool CSuperCollection::addRemoteCatalogByID(CServer* server, int32_t databaseID, int32_t* catalogID) {
  CRefPtr<CCatalogCollection> collection;
  if (!records_ || !server || !server->openCatalogByID(databaseID, nullptr, collection.out())) return false;
  ICatalog* const catalog = collection->peekICatalog();
  if (!catalog) return false;
  if (!minimalSetsAvailable(catalog)) {
    CXString name;
    catalog->getCatalogName(&name);
    return fail(ClassesError::kMinimalSetsMissing, name);
  }
  if (FAILED(
          records_->addRemoteCatalog(catalog, collection->peekIAssetTagCollection(), nullptr, databaseID, catalogID))) {
    return false;
  }
  members_.push_back({*catalogID, collection});
  return SUCCEEDED(records_->setCatalogCategories(*catalogID, collection->peekICategories()));
}

bool CSuperCollection::addRemoteCatalog(CServer* server, std::span<const int32_t> databaseIDs) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  bool addedAny = false;
  for (const int32_t wanted : databaseIDs) {
    const auto standsInTheWay = [wanted](ICatalog* member, int32_t) {
      const int32_t id = servedID(databaseOf(member));
      if (id == wanted) reportError(ClassesError::kAlreadyAMember);
      return id == wanted || id == kNoDatabase;
    };
    int32_t catalogID = 0;
    if (wanted == kNoDatabase || anyCatalog(standsInTheWay)) continue;
    addedAny = addRemoteCatalogByID(server, wanted, &catalogID) || addedAny;
  }
  return addedAny;
}

bool CSuperCollection::removeCatalogByID(int32_t catalogID) {
  if (!call(&Records::removeCatalogByID, catalogID)) return false;
  const auto member = std::ranges::find(members_, catalogID, &Member::catalogID);
  if (member == members_.end()) return true;
  member->collection->reset();
  members_.erase(member);
  return true;
}

bool CSuperCollection::clone(CServer* server, CSuperCollection** copy) {
  *copy = nullptr;
  CInterfacePtr<Records> records;
  auto created = makeObject<CSuperCollection>();
  if (!call(&Records::clone, records.out()) || !created->initialize(session_, records)) return false;
  const bool failed = created->anyCatalog([&](ICatalog* catalog, int32_t id) {
    CRefPtr<CCatalogCollection> collection;
    if (!created->wrapMember(catalog, id, server, collection.out())) return true;
    created->members_.push_back({id, collection});
    return false;
  });
  return !failed && giveRef(std::move(created), copy);
}

bool CSuperCollection::copyMembers(CRefPtr<CSuperCollection>& copy, CSparseArray<int32_t>* newIDs) {
  const bool failed = anyCatalog([&](ICatalog* catalog, int32_t id) {
    int32_t& newID = (*newIDs)[id];
    const int32_t databaseID = servedID(databaseOf(catalog));
    if (databaseID == kNoDatabase) {
      return !(copy || createEmptySuperCollection(copy.out())) || !copy->addLocalMember(catalog, &newID);
    }
    const auto server = logOnAgain(catalog);
    return !server || !(copy || server->getEmptySuperCollection(copy.out())) ||
           !copy->addRemoteCatalogByID(server, databaseID, &newID);
  });
  return !failed && (copy || createEmptySuperCollection(copy.out()));
}

bool CSuperCollection::cloneSuperCollection(CSuperCollection** copy, std::span<const tRecordRec> records) {
  CRefPtr<CSuperCollection> created;
  CSparseArray<int32_t> newIDs;
  int32_t total = 0;
  int32_t copiedTotal = 0;
  if (!getTotalCount(&total) || !copyMembers(created, &newIDs) || !created->getTotalCount(&copiedTotal)) return false;
  if (std::ssize(records) == total && total == copiedTotal) return giveRef(std::move(created), copy);

  std::vector<tRecordRec> translated;
  for (const tRecordRec& record : records) {
    if (const int32_t* id = newIDs.find(record.catalogID)) translated.push_back({*id, record.recordID});
  }
  int32_t added = 0;
  return created->findNoRecords() &&
         (translated.empty() ||
          created->call(&Records::addRecords, translated.data(), static_cast<int32_t>(translated.size()), &added)) &&
         giveRef(std::move(created), copy);
}

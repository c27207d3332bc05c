#include "model/server/server_catalogs.h"

#include "base/error/error.h"
#include "interfaces/database/database.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/values/pack.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/plug_in_fields.h"
#include "model/server/server.h"
#include "model/server/server_catalog.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/pack/orvid_package.h"

namespace {

/// Has `work` use a catalog of the server, which is open only meanwhile.
template <class Work>
bool withDatabase(CServer& server, int32_t id, Work work) {
  CInterfacePtr<IDatabase> database;
  if (!server.getDatabaseByID(id, database.out())) return false;
  const bool succeeded = work(database);
  database->closeCatalog();
  return succeeded;
}

bool addFields(CServer& server, int32_t id) {
  CRefPtr<CCatalogCollection> catalog;
  if (!server.openCatalogByID(id, nullptr, catalog.out())) return false;
  const bool added = addPlugInFields(catalog->peekICatalog());
  catalog->reset();
  return added;
}

/// The first catalog for which `test(id, name, &matches)` says so.
template <class Test>
bool findCatalog(CServer& server, int32_t* id, Test test) {
  int32_t count = 0;
  if (!server.countDatabases(&count)) return false;
  for (int32_t index = 0; index < count; ++index) {
    CXString name;
    bool matches = false;
    if (!server.getIndDatabaseInfo(index, id, nullptr, &name, nullptr, nullptr) || !test(*id, name, &matches)) {
      return false;
    }
    if (matches) return true;
  }
  return fail(ClassesError::kNoServedCatalog);
}

}  // namespace

bool CServerCatalogs::initialize(IRef* parent, CPictaraSession* session, CServer* server) {
  attach(parent, session, server);
  return true;
}

uint32_t CServerCatalogs::hashCode() const { return identityHash(identityHash(serverSerial())); }

bool CServerCatalogs::countServerCatalog(int32_t* count) {
  const auto connection = server();
  return connection && connection->countDatabases(count);
}

bool CServerCatalogs::getServerCatalog(int32_t index, CServerCatalog** catalog) {
  int32_t id = 0;
  return getIDFromIndex(index, &id) && getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::getServerCatalog(const CXString& name, CServerCatalog** catalog) {
  int32_t id = 0;
  return getIDFromName(name, &id) && getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::getServerCatalog(COrvidPackage* reference, CServerCatalog** catalog) {
  int32_t id = 0;
  return getIDFromPack(reference, &id) && getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::getServerCatalogByID(int32_t id, CServerCatalog** catalog) {
  CRefPtr<CPictaraSession> session;
  auto created = makeObject<CServerCatalog>();
  return getPictaraSession(session.out()) && created->initialize(this, session, server(), id) &&
         giveRef(std::move(created), catalog);
}

bool CServerCatalogs::getServerCatalogByID1(int32_t id, CServerCatalog** catalog) {
  return checkForCatalogByID(id) && getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::checkForCatalogByID(int32_t id) {
  const auto connection = server();
  return connection && withDatabase(*connection, id, [](IDatabase*) { return true; });
}

bool CServerCatalogs::getIDFromIndex(int32_t index, int32_t* id) {
  const auto connection = server();
  int32_t count = 0;
  return connection && connection->countDatabases(&count) && index >= 0 && index < count &&
         connection->getIndDatabaseInfo(index, id, nullptr, nullptr, nullptr, nullptr);
}

bool CServerCatalogs::getIDFromName(const CXString& name, int32_t* id) {
  const auto connection = server();
  if (connection) connection->forgetListOfCatalogs();  // The name may be another catalog's by now.
  return connection && findCatalog(*connection, id, [&](int32_t, const CXString& candidate, bool* matches) {
           *matches = candidate == name;
           return true;
         });
}

bool CServerCatalogs::getIDFromPack(COrvidPackage* reference, int32_t* id) {
  const auto connection = server();
  CInterfacePtr<IPack> location;
  if (!connection || !reference || !reference->getData(location.out())) return false;
  const DatabaseLookup outcome = connection->lookUpLocation(location, id);
  if (outcome == DatabaseLookup::kFound) return true;
  if (outcome == DatabaseLookup::kNotFound) return fail(ClassesError::kNoServedCatalog);

  return findCatalog(*connection, id, [&](int32_t candidate, const CXString&, bool* matches) {
    const ErrorSilencer silence;  // A catalog that does not open must not hide the others.
    withDatabase(*connection, candidate, [&](IDatabase* database) {
      const auto persistence = queryInterface<IPersistence>(database);
      return persistence && SUCCEEDED(persistence->isSameLocation(location, matches));
    });
    return true;
  });
}

CRefPtr<CServer> CServerCatalogs::administeredServer() const {
  auto connection = server();
  bool administrator = false;
  if (!connection || (connection->connectedAsAdmin(&administrator) && administrator)) return connection;
  reportError(ClassesError::kMayNotChangeSettings);
  return nullptr;
}

bool CServerCatalogs::addServerCatalog(const CXString& specification, const GUID& engine, CServerCatalog** catalog) {
  const auto connection = administeredServer();
  int32_t id = 0;
  return connection && connection->addExisting_silent(engine.toString(), specification, &id) &&
         getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::newServerCatalog(const CXString& specification, const CXString& name, const GUID& engine,
                                       CServerCatalog** catalog) {
  const auto connection = administeredServer();
  int32_t id = 0;
  if (!connection || !connection->addNew_silent(engine.toString(), nullptr, specification, &id)) return false;
  const auto setName = [&](IDatabase* database) { return SUCCEEDED(database->setCatalogName(name)); };
  return (name.isEmpty() || withDatabase(*connection, id, setName)) && addFields(*connection, id) &&
         getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::restoreServerCatalog(const CXString& specification, const CXString& backup, const GUID& engine,
                                           CServerCatalog** catalog) {
  const auto connection = administeredServer();
  int32_t id = 0;
  return connection && connection->addFromBackup_silent(engine.toString(), specification, backup, &id) &&
         getServerCatalogByID(id, catalog);
}

bool CServerCatalogs::removeServerCatalog(int32_t index) {
  int32_t id = 0;
  return administeredServer() && getIDFromIndex(index, &id) && removeServerCatalogByID(id);
}

bool CServerCatalogs::removeServerCatalog1(const CXString& name) {
  int32_t id = 0;
  return administeredServer() && getIDFromName(name, &id) && removeServerCatalogByID(id);
}

bool CServerCatalogs::removeServerCatalogByID(int32_t id) {
  const auto connection = administeredServer();
  return connection && withDatabase(*connection, id, [](IDatabase* database) {
           const auto remote = queryInterface<IRemoteDatabase>(database);
           const CXString noMessage;
           return remote && SUCCEEDED(remote->closeOnServer(0, &noMessage));
         });
}

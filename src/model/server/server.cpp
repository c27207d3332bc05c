#include "model/server/server.h"

#include "base/error/error.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/catalog_opening.h"
#include "model/catalog/super_collection.h"
#include "model/server/server_catalogs.h"
#include "model/session/new_collection.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

std::optional<CServer::Link> CServer::link() {
  const std::scoped_lock guard(lock_);
  if (session_ && databases_) return Link{session_, userInfo_, databases_};
  if (session_) reportError(ClassesError::kNotOpen);
  return std::nullopt;
}

template <class Interface, class... Parameters, class... Arguments>
bool CServer::call(HRESULT (Interface::*method)(Parameters...), Arguments&&... arguments) {
  const auto connection = link();
  const auto callee = connection ? connection->databases.template as<Interface>() : nullptr;
  return callee && SUCCEEDED((callee.get()->*method)(std::forward<Arguments>(arguments)...));
}

bool CServer::getPictaraSession(CPictaraSession** session) {
  const std::scoped_lock guard(lock_);
  return giveRef(session_, session);
}

bool CServer::getParent(IRef** parent) {
  const std::scoped_lock guard(lock_);
  giveRef(session_, parent);
  return true;
}

bool CServer::getName(CXString* name) {
  const std::scoped_lock guard(lock_);
  return userInfo_ && SUCCEEDED(userInfo_->getServerName(name));
}

bool CServer::getUserInfo(IUserInfo** user) {
  const std::scoped_lock guard(lock_);
  return giveRef(userInfo_, user);
}

bool CServer::getServerDatabases(IServerDatabases** databases) {
  const std::scoped_lock guard(lock_);
  giveRef(databases_, databases);
  return true;
}

bool CServer::getIsAdministrator(bool* administrator) {
  const std::scoped_lock guard(lock_);
  *administrator = administrator_;
  return true;
}

bool CServer::getServerCatalogs(CServerCatalogs** catalogs) {
  forgetListOfCatalogs();
  const std::scoped_lock guard(lock_);
  auto created = makeObject<CServerCatalogs>();
  return created->initialize(this, session_, this) && giveRef(std::move(created), catalogs);
}

bool CServer::isAlive() {
  const ErrorSilencer silence;
  return call(&IServerDatabases6::isAlive);
}

bool CServer::wasCutOff() {
  const ErrorSilencer silence;
  bool cutOff = false;
  return call(&IServerDatabases7::wasCutOff, &cutOff) && cutOff;
}

bool CServer::connectedAsAdmin(bool* administrator) { return call(&IServerDatabases::connectedAsAdmin, administrator); }

bool CServer::changePassword(const CXString& oldPassword, const CXString& newPassword) {
  const std::scoped_lock guard(logOnLock_);
  const auto connection = link();
  if (!connection || !call(&IServerDatabases5::changePassword, oldPassword, newPassword)) return false;
  // Further connections of this user log on with it.
  password_ = newPassword;
  return SUCCEEDED(connection->user->setPassword(newPassword));
}

bool CServer::getBaseWebURLs(IPack** urls) { return call(&IServerInfo2::getWebURL, urls); }

void CServer::forgetListOfCatalogs() {
  const ErrorSilencer silence;  // Without a connection there is none.
  call(&IServerDatabases::closeServerDBs);
}

bool CServer::countDatabases(int32_t* count) { return call(&IServerDatabases::countDatabases, count); }

bool CServer::getIndDatabaseInfo(int32_t index, int32_t* id, bool* damaged, CXString* name, bool* shared,
                                 bool* webShared) {
  return call(&IServerDatabases::getIndDatabaseInfo, index, id, damaged, name, shared, webShared);
}

bool CServer::getIDofDatabaseLocation(const osFileSpec& location, int32_t* id) {
  return call(&IServerDatabases6::getIDofDatabaseLocation, location, id);
}

bool CServer::addExisting_silent(const CXString& engine, const CXString& specification, int32_t* id) {
  return call(&IServerDatabases::addExisting_silent, engine, specification, id);
}

bool CServer::addNew_silent(const CXString& engine, const CXString* templateName, const CXString& specification,
                            int32_t* id) {
  return call(&IServerDatabases::addNew_silent, engine, templateName ? *templateName : CXString(), specification, id);
}

bool CServer::addFromBackup_silent(const CXString& engine, const CXString& specification, const CXString& backup,
                                   int32_t* id) {
  return call(&IServerDatabases::addFromBackup_silent, engine, backup, specification, id);
}

bool CServer::getSharing(int32_t id, bool* shared) { return call(&IServerDatabases::getSharing, id, shared); }

bool CServer::setSharing(int32_t id, bool shared) { return call(&IServerDatabases::setSharing, id, shared); }

bool CServer::getWebSharing(int32_t id, bool* published) {
  return call(&IServerDatabases::getWebSharing, id, published);
}

bool CServer::setWebSharing(int32_t id, bool published) {
  return call(&IServerDatabases::setWebSharing, id, published);
}

bool CServer::getDatabaseByID(int32_t id, IDatabase** database) {
  return call(&IServerDatabases::getDatabaseByID, id, database);
}

DatabaseLookup CServer::lookUpLocation(IPack* location, int32_t* id) {
  const ErrorSilencer silence;  // An older server does not know the question.
  auto outcome = DatabaseLookup::kNoAnswer;
  return call(&IServerDatabases4::getDatabaseIDByPack, location, id, &outcome) ? outcome : DatabaseLookup::kNoAnswer;
}

bool CServer::getDatabaseByPack(IPack* location, IDatabase** database) {
  int32_t id = 0;
  const DatabaseLookup outcome = lookUpLocation(location, &id);
  if (outcome != DatabaseLookup::kNoAnswer) return outcome == DatabaseLookup::kFound && getDatabaseByID(id, database);

  int32_t count = 0;
  if (!countDatabases(&count)) return false;
  for (int32_t index = count - 1; index >= 0; --index) {
    const ErrorSilencer silence;  // A catalog that does not open must not hide the others.
    CInterfacePtr<IDatabase> candidate;
    if (!getIndDatabaseInfo(index, &id, nullptr, nullptr, nullptr, nullptr) || !getDatabaseByID(id, candidate.out())) {
      continue;
    }
    const auto persistence = candidate.as<IPersistence>();
    bool same = false;
    if (persistence && SUCCEEDED(persistence->isSameLocation(location, &same)) && same) {
      return giveRef(candidate, database);
    }
    candidate->closeCatalog();
  }
  return false;
}

bool CServer::repairAsAdministrator(int32_t id, CInterfacePtr<IDatabase>& database) {
  const auto remote = database.as<IRemoteDatabase>();
  bool administers = false;
  if (!remote || FAILED(remote->getUserRights(nullptr, &administers, nullptr))) return false;
  int32_t holder = IRemoteDatabase::kNoClient;
  bool held = false;
  if (!administers && FAILED(remote->getAdministratorID(&holder, &held))) return false;
  if (held && (FAILED(remote->closeWithDisconnect(holder)) || !getDatabaseByID(id, database.out()))) return false;
  return CCatalog::checkAndRepairDatabase(database);
}

bool CServer::openCatalogByID(int32_t id, const CXString* writePassword, CCatalogCollection** collection) {
  const auto connection = link();
  bool administrator = false;
  CInterfacePtr<IDatabase> database;
  if (!connection || !connectedAsAdmin(&administrator) || !getDatabaseByID(id, database.out())) return false;
  const bool usable = !administrator || repairAsAdministrator(id, database);
  const auto catalog =
      usable ? catalog_opening::newCatalogObject(connection->session, database, connection->user, writePassword)
             : nullptr;
  if (catalog)
    return giveRef(catalog_opening::newOwningCollection(this, connection->session, catalog, true), collection);
  if (database) database->closeCatalog();
  return false;
}

bool CServer::getEmptySuperCollection(CSuperCollection** collection) {
  const auto connection = link();
  if (!connection) return false;
  auto created = makeObject<CSuperCollection>();
  return created->initialize(connection->session, connection->databases.as<IDBSuperCollection>()) &&
         giveRef(std::move(created), collection);
}

bool CServer::newMultiCatalogCollection(CMultiCatalogCollection** collection) {
  const auto connection = link();
  return connection &&
         newEmptyCollection(connection->session, this, connection->databases.as<IDBSuperCollection>(), collection);
}

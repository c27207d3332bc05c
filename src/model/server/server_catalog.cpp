#include "model/server/server_catalog.h"

#include "base/error/error.h"
#include "interfaces/users/permission_names.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/users/user_context.h"

bool CServerCatalog::initialize(IRef* parent, CPictaraSession* session, CServer* server, int32_t id) {
  attach(parent, session, server);
  id_ = id;
  return true;
}

bool CServerCatalog::getID(int32_t* id) const {
  if (!server()) return false;
  *id = id_;
  return true;
}

uint32_t CServerCatalog::hashCode() const { return identityHash(identityHash(serverSerial()) + id_); }

bool CServerCatalog::equals(const CServerCatalog* other) const {
  return other && other->id_ == id_ && other->peekCServer() == peekCServer();
}

bool CServerCatalog::open(const CXString* writePassword, CCatalogCollection** collection) {
  const auto connection = server();
  return connection && connection->openCatalogByID(id_, writePassword, collection);
}

bool CServerCatalog::findEntry(CXString* name, bool* damaged) {
  const auto connection = server();
  int32_t count = 0;
  if (!connection || !connection->countDatabases(&count)) return false;
  for (int32_t index = 0; index < count; ++index) {
    int32_t id = 0;
    if (!connection->getIndDatabaseInfo(index, &id, nullptr, nullptr, nullptr, nullptr)) return false;
    if (id == id_) return connection->getIndDatabaseInfo(index, nullptr, damaged, name, nullptr, nullptr);
  }
  return false;
}

bool CServerCatalog::getName(CXString* name) {
  name->clear();
  return findEntry(name, nullptr);
}

bool CServerCatalog::getIsDamaged(bool* damaged) { return findEntry(nullptr, damaged); }

bool CServerCatalog::getIsShared(bool* shared) {
  const auto connection = server();
  return connection && connection->getSharing(id_, shared);
}

bool CServerCatalog::setIsShared(bool shared) {
  const auto connection = serverToModify();
  return connection && connection->setSharing(id_, shared);
}

bool CServerCatalog::getIsPublishedToInternet(bool* published) {
  const auto connection = server();
  return connection && connection->getWebSharing(id_, published);
}

bool CServerCatalog::setIsPublishedToInternet(bool published) {
  const auto connection = serverToModify();
  return connection && connection->setWebSharing(id_, published);
}

CRefPtr<CServer> CServerCatalog::serverToModify() {
  auto connection = server();
  bool administrator = false;
  if (!connection || (connection->connectedAsAdmin(&administrator) && administrator)) return connection;

  CRefPtr<CPictaraSession> session;
  CXString name;
  CUserContext* const user = getPictaraSession(session.out()) && getName(&name) ? session->peekUserContext() : nullptr;
  if (user && user->hasPermission(permission::kModifyCatalogSettings, &name)) return connection;
  reportError(ClassesError::kMayNotChangeSettings);
  return nullptr;
}

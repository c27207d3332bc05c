#include "model/server/server.h"

#include "base/memory/handle.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/database/super_collection.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/pack/orvid_package.h"

namespace {

/// Without an ID of its own, the connection has that of the process.
bool connect(const CXString& address, bool /*asAdministrator*/, const CXString& user, const CXString& password,
             const CXString& /*options*/, CServer** server) {
  return CServer::connectToServer(address, user, password, nullptr, server);
}

bool changePasswordOf(const CXString& address, const CXString& user, const CXString& password,
                      const CXString& /*options*/, const CXString& newPassword) {
  return CServer::changePassword(address, user, password, newPassword);
}

bool changeOwnPassword(CServer& server, const CXString& password, const CXString& newPassword) {
  return server.changePassword(password, newPassword);
}

bool sendMessage(CServer& server, const CXString& plugIn, const std::vector<uint8_t>* data,
                 std::optional<std::vector<uint8_t>>* reply) {
  if (!data) return true;
  CInterfacePtr<IServerDatabases> connection;
  void* block = nullptr;
  server.getServerDatabases(connection.out());
  const auto messages = connection.as<IServerDatabases5>();
  if (!messages) return fail(ClassesError::kNotOpen);
  if (FAILED(messages->sendPlugInMessage(plugIn, data->data(), static_cast<uint32_t>(data->size()), &block))) {
    return false;
  }
  const auto bytes = static_cast<const uint8_t*>(block);
  reply->emplace(bytes, bytes + (block ? ommGetPtrSize(block) : 0));
  ommDisposePtr(block);
  return true;
}

bool openCollectionSet(CServer& server, const CXString& name, CMultiCatalogCollection** result) {
  CRefPtr<CMultiCatalogCollection> collection;
  return server.newMultiCatalogCollection(collection.out()) &&
         collection->fillFromCollectionSet(name, nullptr, tFillFromSetMode::kRecords, true) &&
         SUCCEEDED(collection.handOut(result));
}

using Server = java::Server;
constexpr JavaMethod kServerNatives[] = {
    {Server::finalizeNative, finalizeNative},
    {Server::getPictaraSession, native<&CServer::getPictaraSession>()},
    {Server::getServerCatalogs, native<&CServer::getServerCatalogs>()},
    {Server::getIsAdministrator, native<&CServer::getIsAdministrator>()},
    {Server::getName, native<&CServer::getName>()},
    {Server::isEqual, native<&CServer::equals>()},
    {Server::hashCode, native<&CServer::hashCode>()},
    {Server::getParent, native<getJavaParent<CServer, CPictaraSession>>()},
    {Server::newMultiCatalogCollection, native<&CServer::newMultiCatalogCollection>()},
    {Server::sendMessage1, native<sendMessage>()},
    {Server::connectToServer1, native<connect>()},
    {Server::changePassword1, native<changeOwnPassword>()},
    {Server::changePassword2, native<changePasswordOf>()},
    {Server::openMultiCatalogCollection1, native<openCollectionSet>()},
    {Server::isAlive1, native<&CServer::isAlive>()},
};

template <class Key>
bool getServerCatalog(CServerCatalogs& catalogs, const Key& key, CServerCatalog** catalog) {
  return catalogs.getServerCatalog(key, catalog);
}

using Catalogs = java::ServerCatalogs;
constexpr JavaMethod kCatalogsNatives[] = {
    {Catalogs::finalizeNative, finalizeNative},
    {Catalogs::getPictaraSession, native<getInheritedSession<CServerCatalogs>>()},
    {Catalogs::countServerCatalogs, native<&CServerCatalogs::countServerCatalog>()},
    {Catalogs::addServerCatalog, native<&CServerCatalogs::addServerCatalog>()},
    {Catalogs::getServerCatalog, native<getServerCatalog<int32_t>>()},
    {Catalogs::getServerCatalog1, native<getServerCatalog<CXString>>()},
    {Catalogs::getServerCatalog2,
     native([](CServerCatalogs& catalogs, COrvidPackage* description, CServerCatalog** catalog) {
       return catalogs.getServerCatalog(description, catalog);
     })},
    {Catalogs::getServerCatalogByID, native<&CServerCatalogs::getServerCatalogByID1>()},
    {Catalogs::newServerCatalog, native<&CServerCatalogs::newServerCatalog>()},
    {Catalogs::removeServerCatalog, native<&CServerCatalogs::removeServerCatalog>()},
    {Catalogs::removeServerCatalog1, native<&CServerCatalogs::removeServerCatalog1>()},
    {Catalogs::removeServerCatalogByID, native<&CServerCatalogs::removeServerCatalogByID>()},
    {Catalogs::restoreServerCatalog, native<&CServerCatalogs::restoreServerCatalog>()},
    {Catalogs::isEqual, native<&CServerCatalogs::equals>()},
    {Catalogs::hashCode, native<&CServerCatalogs::hashCode>()},
    {Catalogs::getParent, native<getJavaParent<CServerCatalogs, CServer>>()},
};

using Catalog = java::ServerCatalog;
constexpr JavaMethod kCatalogNatives[] = {
    {Catalog::finalizeNative, finalizeNative},
    {Catalog::getPictaraSession, native<getInheritedSession<CServerCatalog>>()},
    {Catalog::getID, native<&CServerCatalog::getID>()},
    {Catalog::getIsShared, native<&CServerCatalog::getIsShared>()},
    {Catalog::setIsShared, native<&CServerCatalog::setIsShared>()},
    {Catalog::getIsPublishedToInternet, native<&CServerCatalog::getIsPublishedToInternet>()},
    {Catalog::setIsPublishedToInternet, native<&CServerCatalog::setIsPublishedToInternet>()},
    {Catalog::getName, native<&CServerCatalog::getName>()},
    {Catalog::open, native<&CServerCatalog::open>()},
    {Catalog::isEqual, native<&CServerCatalog::equals>()},
    {Catalog::hashCode, native<&CServerCatalog::hashCode>()},
    {Catalog::getParent, native<getJavaParent<CServerCatalog, CServerCatalogs>>()},
};

}  // namespace

CJNIClassRegistration java::Server::registration = javaClass<java::Server, kServerNatives>();
CJNIClassRegistration java::ServerCatalogs::registration = javaClass<java::ServerCatalogs, kCatalogsNatives>();
CJNIClassRegistration java::ServerCatalog::registration = javaClass<java::ServerCatalog, kCatalogNatives>();

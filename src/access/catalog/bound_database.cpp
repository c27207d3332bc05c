#include "access/catalog/bound_database.h"

#include "access/catalog/catalog_object_error.h"
#include "base/com/registry.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/network/target.h"

namespace {

/// The engine has caches of its own.
bool isEngineCatalog(IDatabase* database) {
  const auto persistence = queryInterface<IPersistence>(database);
  CLSID id{};
  return persistence && SUCCEEDED(persistence->getClassID(&id)) && id == CLSID_QorDatabase;
}

CInterfacePtr<ICollection> wrapLocally(ICollection* collection) {
  const auto wrapper = createInstance<ISetBaseObject>(CLSID_CollectionLocal);
  if (!wrapper) reportError(CatalogObjectError::kCannotCreate, "CCollectionLocal");
  if (!wrapper || FAILED(wrapper->setBaseObject(collection))) return nullptr;
  const auto wrapped = wrapper.as<ICollection>();
  if (!wrapped) reportError(CatalogObjectError::kMissingInterface);
  return wrapped;
}

}  // namespace

bool BoundDatabase::isRemote() const { return database.as<IRemoteDatabase>() != nullptr; }

bool BoundDatabase::wasCutOff() const {
  const auto line = database.as<ITarget5>();
  bool cutOff = false;
  return line && SUCCEEDED(line->wasCutOff(&cutOff)) && cutOff;
}

bool BoundDatabase::isAccessible() const {
  bool accessible = false;
  return database && SUCCEEDED(database->queryWritable(&accessible)) && accessible;
}

CInterfacePtr<ITable> BoundDatabase::openTable(const CXString& name) const {
  CInterfacePtr<ITable> table;
  const auto direct = database.as<IDatabaseDirect>();
  const HRESULT result = direct ? direct->getTable(name, user, table.out()) : database->getTable(name, table.out());
  return SUCCEEDED(result) ? table : nullptr;
}

CInterfacePtr<ICollection> BoundDatabase::openCollection(IQuery* query, bool unfiltered, IQuery* filter) const {
  const auto enterprise = database.as<IEnterpriseDatabase>();
  if (!enterprise) reportError(CatalogObjectError::kMissingInterface);
  CInterfacePtr<ICollection> collection;
  if (!enterprise || FAILED(enterprise->createCollection(query, unfiltered, filter, collection.out()))) return nullptr;
  return collection;
}

CInterfacePtr<ICollection> BoundDatabase::withCaches(ICollection* collection, const CXString& table) const {
  const bool remote = isRemote();
  const auto cached = remote ? CInterfacePtr(collection) : wrapLocally(collection);
  const auto cacheUser = cache && (remote || !isEngineCatalog(database)) ? cached.as<ISetCache>() : nullptr;
  if (cached && (!cacheUser || SUCCEEDED(cacheUser->setCache(database, table, cache)))) return cached;
  (cached ? cached.get() : collection)->close();
  return nullptr;
}

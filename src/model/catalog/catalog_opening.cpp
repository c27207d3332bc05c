#include "model/catalog/catalog_opening.h"

#include <map>

#include "base/com/registry.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/sinks/catalog_sinks.h"
#include "services/utilities/utils.h"

namespace catalog_opening {
namespace {

struct LocalCatalogs;
LocalCatalogs& localCatalogs();

/// The catalog objects of local databases, each until it closes.
struct LocalCatalogs {
  struct Entry {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<CNotifyClosing> listener;
  };

  /// Held while a catalog object is made, so that two who open one database at once share it.
  CZthSimpleLock openingLock;
  std::mutex entriesLock;
  std::map<IDatabase*, Entry> entries;

  CInterfacePtr<ICatalog> find(IDatabase* database) {
    const std::scoped_lock guard(entriesLock);
    const auto found = entries.find(database);
    return found == entries.end() ? nullptr : found->second.catalog;
  }

  bool add(IDatabase* database, ICatalog* catalog) {
    const auto listener = makeObject<CNotifyClosing>(
        Delivery::kDirect, database, [](void* closed) { localCatalogs().remove(static_cast<IDatabase*>(closed)); });
    {
      const std::scoped_lock guard(entriesLock);
      entries[database] = {catalog, listener};
    }
    if (SUCCEEDED(listener->registerTo(catalog))) return true;
    remove(database);
    return false;
  }

  void remove(IDatabase* database) {
    std::unique_lock guard(entriesLock);
    const auto removed = entries.extract(database);
    guard.unlock();
    if (removed) removed.mapped().listener->unregister();
  }
};

/// Never destroyed, since its entries must not be released after the components have gone.
LocalCatalogs& localCatalogs() {
  static auto& instance = *new LocalCatalogs;
  return instance;
}

}  // namespace

bool makeUsableOrClose(IDatabase* database) {
  if (CCatalog::checkAndRepairDatabase(database)) return true;
  if (database) database->closeCatalog();
  return false;
}

CInterfacePtr<ICatalog> newCatalogObject(CPictaraSession* session, IDatabase* database, IUserInfo* user,
                                         const CXString* writePassword) {
  const auto identity = user ? CInterfacePtr(user) : createInstance<IUserInfo>(CLSID_UserInfo);
  auto catalog = createInstance<ICatalog>(CLSID_Catalog);
  if (!identity || !catalog) return nullptr;
  if (FAILED(catalog->initialize(database, identity, writePassword, session->peekIRecordCache()))) return nullptr;
  return addOpenReference(catalog) ? catalog : nullptr;
}

CInterfacePtr<ICatalog> openLocalCatalog(CPictaraSession* session, IDatabase* database) {
  const std::scoped_lock guard(localCatalogs().openingLock);
  if (const auto shared = localCatalogs().find(database)) return addOpenReference(shared) ? shared : nullptr;
  const auto catalog = newCatalogObject(session, database);
  return catalog && localCatalogs().add(database, catalog) ? catalog : nullptr;
}

bool addOpenReference(ICatalog* catalog) {
  const auto counted = queryInterface<ICatalog2>(catalog);
  return counted && SUCCEEDED(counted->addOpenReference());
}

CRefPtr<CCatalogCollection> newOwningCollection(IRef* parent, CPictaraSession* session, ICatalog* catalog,
                                                bool closable) {
  CRefPtr<CCatalog> owner;
  CInterfacePtr<IAssetTagCollection> records;
  if (!CCatalog::createCatalog(parent, session, catalog, true, owner.out()) ||
      !CUtils::getIAssetTagCollection(session, catalog, QueryType::kAllRecords, records.out())) {
    return nullptr;
  }
  CInterfacePtr<ICategories> categories;
  if (FAILED(catalog->newCategories(categories.out()))) {
    records->close();
    return nullptr;
  }
  CRefPtr<CCatalogCollection> collection;
  CCatalogCollection::createCatalogCollection(parent, session, owner, records, categories, true, closable,
                                              collection.out());
  return collection;
}

bool announceDatabase(IDatabase* database) {
  return CPictara::g_pIDBPersistenceMgr && SUCCEEDED(CPictara::g_pIDBPersistenceMgr->storeDatabase(database));
}

}  // namespace catalog_opening

#include "model/session/new_collection.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/database/super_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

CInterfacePtr<IAssetTagSuperCollection> newRecordSet(CPictaraSession* session, IDBSuperCollection* source) {
  if (!source) {
    reportError(ClassesError::kNotStarted);
    return nullptr;
  }
  CInterfacePtr<ISuperCollection> collection;
  const auto records = createInstance<IAssetTagSuperCollection>(CLSID_AssetTagSuperCollection);
  const bool made = records && SUCCEEDED(source->newSuperCollection(collection.out())) &&
                    SUCCEEDED(records->initialize(session, collection));
  return made ? records : nullptr;
}

bool newEmptyCollection(CPictaraSession* session, CServer* server, IDBSuperCollection* source,
                        CMultiCatalogCollection** collection) {
  *collection = nullptr;
  const auto records = newRecordSet(session, source);
  if (!records) return false;
  IRef* const parent = server ? static_cast<IRef*>(server) : session;
  auto created = makeObject<CMultiCatalogCollection>();
  return created->initialize(parent, session, server, records, true) && giveRef(std::move(created), collection);
}

#include "access/database/database_direct.h"

#include "access/database/database_migration.h"
#include "access/database/database_settings.h"
#include "access/database/table_direct.h"
#include "base/values/pack_access.h"
#include "interfaces/network/user_info.h"

namespace {

CInterfacePtr<IDatabase> wrapIf(bool ready, IDatabase* engine) {
  if (ready) return makeObject<CDatabaseDirect>(engine);
  const ErrorSilencer silence;
  engine->closeCatalog();
  return nullptr;
}

}  // namespace

HRESULT CDatabaseDirect::QueryInterface(const IID& iid, void** object) {
  return iid == IUnknown::kIID ? forwardQuery(iid, object) : ComObject::QueryInterface(iid, object);
}

HRESULT CDatabaseDirect::getTable(const CXString& name, IUnknown* client, ITable** table) {
  const bool guarded = plugIns_ && (name == table_name::kAssetRecords || name == table_name::kCategories);
  if (!guarded) return engine_->getTable(name, table);
  CInterfacePtr<ITable> plain;
  if (FAILED(engine_->getTable(name, plain.out()))) return E_FAIL;
  const auto transactions = plugIns_->createTableTransactions(engine_, queryInterface<IUserInfo>(client), name, plain);
  return transactions ? makeObject<CTableDirect>(plain, engine_, transactions).handOut(table) : E_FAIL;
}

HRESULT CDatabaseDirect::getProperties(IPack** properties) {
  const std::scoped_lock guard(settingsLock_);
  const auto version = versionOfFields(engine_);
  const auto settings = version ? readCatalogProperties(engine_) : nullptr;
  return settings && packs::put(settings, settings_key::kVersion, *version) ? settings.handOut(properties) : E_FAIL;
}

HRESULT CDatabaseDirect::setProperties(IPack* properties) {
  const std::scoped_lock guard(settingsLock_);
  const auto version = packs::find<int32_t>(properties, settings_key::kVersion);
  // A program may put back what it has read earlier, but that would delete the fields that have been added since.
  if (version && version != versionOfFields(engine_)) return fail(DatabaseError::kSettingsChangedMeanwhile);
  return toResult(applyCatalogProperties(properties, engine_));
}

// The migration names the catalog, and completes one whose template was old.
CInterfacePtr<IDatabase> wrapNewCatalog(IDatabase* engine) {
  return wrapIf(initializeNewCatalog(engine) && migrateCatalog(engine), engine);
}

CInterfacePtr<IDatabase> wrapOpenedCatalog(IDatabase* engine) { return wrapIf(migrateCatalog(engine), engine); }

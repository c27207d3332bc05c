// The face of an engine's catalog in this process. It adds the catalog's settings as one pack and, on a server, tables
// that pass the server's plug-ins. Every other interface is the engine's own. Safe to call from any thread.
#pragma once

#include <memory>
#include <mutex>

#include "access/database/database_settings.h"
#include "interfaces/database/database.h"
#include "interfaces/database/database_properties.h"
#include "platform/com/com_object.h"

class CServerPlugIns;

class CDatabaseDirect final : public ComObject<IDatabase, IDatabaseDirect, IDatabaseProperties> {
 public:
  /// Only a server has `plugIns`.
  explicit CDatabaseDirect(IDatabase* engine, std::shared_ptr<const CServerPlugIns> plugIns = nullptr)
      : engine_(engine), plugIns_(std::move(plugIns)) {}

  /// The wrapper shares the engine object's identity.
  HRESULT QueryInterface(const IID& iid, void** object) override;

  HRESULT getTable(const CXString& name, IUnknown* client, ITable** table) override;
  HRESULT getProperties(IPack** properties) override;
  HRESULT setProperties(IPack* properties) override;

  // The stored category tree is the engine's private business.
  HRESULT getCategoryCacheRecord(IPack**) override { return E_FAIL; }
  HRESULT putCategoryCacheRecord(IPack*) override { return E_FAIL; }

  HRESULT isReadOnly(bool* readOnly) override { return engine_->isReadOnly(readOnly); }
  HRESULT queryDamaged(bool* damaged) override { return engine_->queryDamaged(damaged); }
  HRESULT getContainerMark(bool* marked) override { return engine_->getContainerMark(marked); }
  HRESULT hasWriteAccessPassword(bool* present) override { return engine_->hasWriteAccessPassword(present); }
  HRESULT getWriteAccessPassword(CXString* stored) override { return engine_->getWriteAccessPassword(stored); }
  HRESULT setWriteAccessPassword(const CXString& password) override {
    return engine_->setWriteAccessPassword(password);
  }
  HRESULT removeWriteAccessPassword() override { return engine_->removeWriteAccessPassword(); }
  HRESULT getCatalogName(CXString* name) override { return engine_->getCatalogName(name); }
  HRESULT setCatalogName(const CXString& name) override { return engine_->setCatalogName(name); }
  HRESULT getFilePath(CXString* path) override { return engine_->getFilePath(path); }
  HRESULT getFileRef(IFileRef** file, bool* known) override { return engine_->getFileRef(file, known); }
  HRESULT getCatalogProperties(IPack** properties) override { return engine_->getCatalogProperties(properties); }
  HRESULT setCatalogProperties(IPack* properties) override { return engine_->setCatalogProperties(properties); }
  HRESULT hasPropertiesDialog(bool* present) override { return engine_->hasPropertiesDialog(present); }
  HRESULT showPropertiesDialog(intptr_t owner) override { return engine_->showPropertiesDialog(owner); }
  HRESULT createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) override {
    return engine_->createRecordBrowser(query, fieldIDs, browser);
  }
  HRESULT createCollection(IQuery* query, ICollection** collection) override {
    return engine_->createCollection(query, collection);
  }
  HRESULT getTable(const CXString& name, ITable** table) override { return engine_->getTable(name, table); }
  HRESULT getStringListTable(const CXString& name, IStringListTable** table) override {
    return engine_->getStringListTable(name, table);
  }
  HRESULT getIDPairTable(const CXString& name, IIDPairTable** table) override {
    return engine_->getIDPairTable(name, table);
  }
  HRESULT getUserPermissions(IPack** permissions) override { return engine_->getUserPermissions(permissions); }
  HRESULT setUserPermissions(IPack* permissions) override { return engine_->setUserPermissions(permissions); }
  HRESULT createTable(const CXString& name, ITable** table) override { return engine_->createTable(name, table); }
  HRESULT createTableKind1(const CXString& name, ITable** table) override {
    return engine_->createTableKind1(name, table);
  }
  HRESULT createStringListTable(const CXString& name, IStringListTable** table) override {
    return engine_->createStringListTable(name, table);
  }
  HRESULT createIDPairTable(const CXString& name, IIDPairTable** table) override {
    return engine_->createIDPairTable(name, table);
  }
  HRESULT deleteTable(const CXString& name) override { return engine_->deleteTable(name); }
  HRESULT makeUniqueTableName(const CXString& wanted, CXString* name) override {
    return engine_->makeUniqueTableName(wanted, name);
  }
  HRESULT canCompact(bool* possible) override { return engine_->canCompact(possible); }
  HRESULT compact(IProgress* progress) override { return engine_->compact(progress); }
  HRESULT canRepair(bool* possible) override { return engine_->canRepair(possible); }
  HRESULT canRebuild(bool* possible) override { return engine_->canRebuild(possible); }
  HRESULT repairCatalog(IProgress* progress) override { return engine_->repairCatalog(progress); }
  HRESULT repairCatalogLocally(IProgress* progress) override { return engine_->repairCatalogLocally(progress); }
  HRESULT canBackup(bool* possible) override { return engine_->canBackup(possible); }
  HRESULT backupTo(const CXString& path, IPack* options, IProgress* progress) override {
    return engine_->backupTo(path, options, progress);
  }
  HRESULT closeCatalog() override { return engine_->closeCatalog(); }
  HRESULT storeAsDefaultLayout() override { return engine_->storeAsDefaultLayout(); }
  HRESULT reloadDefaultLayout() override { return engine_->reloadDefaultLayout(); }
  HRESULT processIdle(bool* moreWork) override { return engine_->processIdle(moreWork); }
  HRESULT queryWritable(bool* accessible) override { return engine_->queryWritable(accessible); }

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override { return engine_->QueryInterface(iid, object); }

  const CInterfacePtr<IDatabase> engine_;
  const std::shared_ptr<const CServerPlugIns> plugIns_;
  std::recursive_mutex settingsLock_;  ///< Held while the settings are read or changed as a whole.
};

/// These prepare or migrate an engine's catalog and wrap it. When that fails the catalog is closed.
CInterfacePtr<IDatabase> wrapNewCatalog(IDatabase* engine);
CInterfacePtr<IDatabase> wrapOpenedCatalog(IDatabase* engine);

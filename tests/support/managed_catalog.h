// A real catalog as the programs get it: made by the local database manager, then opened and migrated by the
// persistence manager. The test program must need the modules PcDBEngine and PictaraComponents.
#pragma once

#include <stdexcept>

#include "base/com/registry.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "tests/support/test_catalog.h"

/// Lies in a folder of its own, and is closed and removed with the object. Failures throw, which fails the test.
class ManagedCatalog {
 public:
  ManagedCatalog() {
    check(commands->newCatalogSilent({}, {}, path(), catalog_.out()));
    reopen();
  }
  ~ManagedCatalog() {
    if (catalog_) catalog_->closeCatalog();
  }

  std::string path() const { return folder / "Test.kcf"; }
  IDatabase* get() const { return catalog_; }
  IDatabase* operator->() const { return catalog_; }
  template <class Interface>
  CInterfacePtr<Interface> as() const {
    return catalog_.as<Interface>();
  }

  void reopen() {
    check(catalog_->closeCatalog());
    check(persistence->openLocalDatabase(path(), CLSID_QorDatabase, catalog_.out()));
  }

  const TempFolder folder;
  const CInterfacePtr<IDBCommandsSilent> commands = createInstance<IDBCommandsSilent>(CLSID_DBManagerLocal);
  const CInterfacePtr<IDBPersistenceMgr3> persistence = createInstance<IDBPersistenceMgr3>(CLSID_DBPersistenceMgr);

 private:
  static void check(HRESULT result) {
    if (FAILED(result)) throw std::runtime_error("The test's catalog could not be created or opened.");
  }

  CInterfacePtr<IDatabase> catalog_;
};

// The process's persistence manager. It keeps every local catalog that it knows alive until the catalog closes.
// Safe to call from any thread.
#pragma once

#include <memory>
#include <mutex>

#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/network/connection_manager.h"
#include "platform/com/com_object.h"

class StoredDatabases;

class CDBPersistenceMgr final : public ComObject<IDBPersistenceMgr, IDBPersistenceMgr2, IDBPersistenceMgr3> {
 public:
  CDBPersistenceMgr();

  HRESULT setConnectionManager(IConnectionManager* manager) override;
  HRESULT storeDatabase(IDatabase* database) override;

  HRESULT isRemotePack(IPack* pack, bool* remote) override;
  HRESULT getConnectParams(IPack* pack, CXString* address, CXString* userName, CXString* password) override;
  HRESULT setConnectParams(IPack* pack, const CXString& address, const CXString& userName,
                           const CXString& password) override;

  HRESULT openLocalDatabase(const CXString& path, const CLSID& catalogClass, IDatabase** database) override;
  HRESULT openDatabase(IPack* persistPack, IDatabase** database, CServer** server, bool askLogin) override;
  HRESULT getPersistPack(IDatabase* database, IUserInfo* userInfo, IPack** pack) override;

 private:
  CInterfacePtr<IConnectionManager> connectionManager() const;
  HRESULT openLocal(IPack* persistPack, IPack* location, IDatabase** database);
  HRESULT openRemote(IPack* persistPack, IPack* location, IDatabase** database, CServer** server, bool askLogin);
  bool putLogin(IUserInfo* user, IPack* pack) const;

  const std::shared_ptr<StoredDatabases> stored_;
  /// Makes the second of two threads that open one catalog wait for the first one's result.
  std::recursive_mutex opening_;
  mutable std::mutex lock_;
  CInterfacePtr<IConnectionManager> connectionManager_;
};

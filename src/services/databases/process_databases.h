// What the application gives the database components, which cannot reach it otherwise. The application sets these
// while it starts and clears them when it ends. Safe to call from any thread.
#pragma once

#include <memory>

#include "base/text/cxstring.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "platform/com/interface_ptr.h"

struct ServerLogin {
  CXString address;
  CXString userName;
  CXString password;
};

/// The way to catalog servers.
class ServerAccess {
 public:
  virtual ~ServerAccess() = default;

  /// Lets the user correct `login`. False for a cancel.
  virtual bool askLogin(ServerLogin* login) = 0;
  /// Null on failure. The caller gives the reference back with `release`.
  virtual CServer* connect(const ServerLogin& login) = 0;
  virtual void release(CServer* server) = 0;
  /// The catalog whose IPersistence saved `location`; null when the server has none.
  virtual CInterfacePtr<IDatabase> findDatabase(CServer* server, IPack* location) = 0;
  /// Lets the user choose a file on the server, starting at `*path`. False for a cancel.
  virtual bool chooseFile(IUnknown* remoteFileManager, const CXString& title, CXString* path) = 0;
};

void setServerAccess(std::shared_ptr<ServerAccess> access);
std::shared_ptr<ServerAccess> serverAccess();

void setPersistenceManager(IDBPersistenceMgr* manager);
CInterfacePtr<IDBPersistenceMgr> persistenceManager();

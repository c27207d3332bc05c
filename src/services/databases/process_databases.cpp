#include "services/databases/process_databases.h"

#include <atomic>
#include <mutex>

namespace {

std::atomic<ServerFileChooser> gServerFileChooser = nullptr;
std::mutex gManagerLock;
CInterfacePtr<IDBPersistenceMgr> gPersistenceManager;

}  // namespace

void setServerFileChooser(ServerFileChooser chooser) { gServerFileChooser = chooser; }

ServerFileChooser serverFileChooser() { return gServerFileChooser; }

void setPersistenceManager(IDBPersistenceMgr* manager) {
  CInterfacePtr<IDBPersistenceMgr> other(manager);  // The previous one is released outside the lock.
  const std::scoped_lock guard(gManagerLock);
  std::swap(gPersistenceManager, other);
}

CInterfacePtr<IDBPersistenceMgr> persistenceManager() {
  const std::scoped_lock guard(gManagerLock);
  return gPersistenceManager;
}

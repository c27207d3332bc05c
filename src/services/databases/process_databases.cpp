#include "services/databases/process_databases.h"

#include <mutex>

namespace {

/// The previous value is released outside the lock.
template <class Pointer>
class Shared {
 public:
  void set(Pointer value) {
    const std::scoped_lock guard(lock_);
    std::swap(value_, value);
  }
  Pointer get() const {
    const std::scoped_lock guard(lock_);
    return value_;
  }

 private:
  mutable std::mutex lock_;
  Pointer value_;
};

Shared<std::shared_ptr<ServerAccess>> gServerAccess;
Shared<CInterfacePtr<IDBPersistenceMgr>> gPersistenceManager;

}  // namespace

void setServerAccess(std::shared_ptr<ServerAccess> access) { gServerAccess.set(std::move(access)); }
std::shared_ptr<ServerAccess> serverAccess() { return gServerAccess.get(); }

void setPersistenceManager(IDBPersistenceMgr* manager) { gPersistenceManager.set(manager); }
CInterfacePtr<IDBPersistenceMgr> persistenceManager() { return gPersistenceManager.get(); }

#include "access/database/stored_databases.h"

#include <algorithm>

#include "access/database/database_error.h"
#include "interfaces/database/persistence.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

namespace {

/// The catalog owns this listener, which may outlive the list.
class CStoredDatabase final : public ComObject<INotifyClosing> {
 public:
  CStoredDatabase(std::weak_ptr<StoredDatabases> list, IDatabase* database)
      : list_(std::move(list)), database_(database) {}

  HRESULT hasClosed() override {
    if (const auto list = list_.lock()) list->remove(database_.exchange(nullptr));
    return S_OK;
  }

 private:
  const std::weak_ptr<StoredDatabases> list_;
  std::atomic<IDatabase*> database_;
};

}  // namespace

bool StoredDatabases::store(IDatabase* database) {
  const auto source = queryInterface<IUpdateSource>(database);
  if (!source) return fail(DatabaseError::kMissingInterface);
  {
    const std::scoped_lock guard(lock_);
    if (std::ranges::count(databases_, database, &CInterfacePtr<IDatabase>::get) > 0) return true;
    databases_.emplace_back(database);
  }
  const auto listener = makeObject<CStoredDatabase>(weak_from_this(), database);
  if (SUCCEEDED(source->addListener(INotifyClosing::kIID, listener))) return true;
  remove(database);
  return false;
}

void StoredDatabases::remove(IDatabase* database) {
  CInterfacePtr<IDatabase> removed;  // Outlives the guard.
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(databases_, database, &CInterfacePtr<IDatabase>::get);
  if (found == databases_.end()) return;
  removed = std::move(*found);
  databases_.erase(found);
}

bool StoredDatabases::find(IPack* location, CInterfacePtr<IDatabase>* found) const {
  std::unique_lock guard(lock_);
  const auto candidates = databases_;
  guard.unlock();

  for (const auto& candidate : candidates) {
    const auto persistence = candidate.as<IPersistence>();
    if (!persistence) return fail(DatabaseError::kMissingInterface);
    // One that is closing this moment cannot answer, and must not keep other catalogs from opening.
    const ErrorSilencer silence;
    bool same = false;
    if (FAILED(persistence->isSameLocation(location, &same)) || !same) continue;
    *found = candidate;
    break;
  }
  return true;
}

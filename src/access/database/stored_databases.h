// Open catalogs, each held until it announces that it has closed. Safe to call from any thread; the lock is never
// held during a call into a catalog.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "interfaces/database/database.h"
#include "platform/com/interface_ptr.h"

class StoredDatabases : public std::enable_shared_from_this<StoredDatabases> {
 public:
  /// Storing a catalog again changes nothing.
  bool store(IDatabase* database);
  void remove(IDatabase* database);
  /// Leaves `*found` alone when `location` describes none of them.
  bool find(IPack* location, CInterfacePtr<IDatabase>* found) const;

 private:
  mutable std::mutex lock_;
  std::vector<CInterfacePtr<IDatabase>> databases_;
};

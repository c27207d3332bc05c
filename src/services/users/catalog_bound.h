// The base of the objects that administer one catalog. One thread at a time, though any may close the catalog: every
// operation then fails with `ClassesError::kNotOpen`. They keep no copy of what the catalog stores.
#pragma once

#include "interfaces/catalog/catalog.h"
#include "interfaces/values/pack.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"
#include "services/preferences/session_ref.h"
#include "services/sinks/catalog_sinks.h"

class CCatalog;

class CatalogBound : public CObjectHeap {
 public:
  bool initialize(CPictaraSession* session, CCatalog* catalog);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const { return session_.handOut(session); }

 protected:
  explicit CatalogBound(const char* className);
  ~CatalogBound() override;

  CPictaraSession* session() const { return session_.get(); }
  CCatalog* owner() const { return owner_; }

  /// These are empty, with an error, once the catalog has closed.
  CInterfacePtr<ICatalog> catalog() const;
  CInterfacePtr<IPack> readGroups() const;
  CInterfacePtr<IPack> readUsers() const;
  bool storeGroups(IPack* groups) const;
  bool storeUsers(IPack* users) const;

 private:
  CInterfacePtr<IDatabase> database() const;

  SessionRef session_;
  CRefPtr<CCatalog> owner_;
  SharedRef<ICatalog> catalog_;
  SinkRegistration<CNotifyClosing> closing_;
  WeakSelf<CatalogBound> self_{this};
};
